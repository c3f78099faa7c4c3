import { ui } from '../core/ui'
import { network } from '../device/network'
import { text } from '../texts'

/** A part of the app couldn't be fetched. */
export function tellMissingPart(error: unknown) {
  console.error(error)
  ui.toast(text(network.isOnline ? 'errorOccurred' : 'offlineMode'))
}
