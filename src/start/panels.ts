import { panels } from '../core/panels'

/** Gives the panels that any screen may open to those that can't reach them. */
export function installPanels() {
  Object.assign(panels, {})
}
