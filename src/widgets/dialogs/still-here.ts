import { currentPlace } from '../../core/places'
import { dialogStack } from './dialog-stack'

let timesBack = 0

/** Called whenever "back" is pressed, also where it only closes something or warns. */
export function noteBack() {
  timesBack++
}

/**
 * Returns a function that tells whether the learner has stayed since: "back" wasn't pressed, and neither the screen
 * nor the topmost dialog was left. Ask it before you open what took a while to load.
 */
export function stillHere() {
  const [place, times, { top }] = [currentPlace(), timesBack, dialogStack]
  return () =>
    timesBack === times && (!place || currentPlace() === place) && (!top || dialogStack.has(top))
}
