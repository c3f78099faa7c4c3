import { currentPlace } from '../../core/places'
import { dialogStack } from './dialog-stack'

/**
 * Returns a function that tells whether the learner has stayed since, and neither left the screen nor closed the
 * topmost dialog. Ask it before you open what took a while to load.
 */
export function stillHere() {
  const place = currentPlace()
  const { top } = dialogStack
  return () => (!place || currentPlace() === place) && (!top || dialogStack.has(top))
}
