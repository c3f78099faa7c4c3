interface Press {
  readonly time: number
  /** The pressed key; undefined for taps, which have a position instead. */
  readonly key?: string
  readonly x: number
  readonly y: number
}

/** Two taps at the same spot within this time are a double tap. */
export const doubleTapMs = 300

const never: Press = { time: Number.NEGATIVE_INFINITY, x: 0, y: 0 }
/** The last two taps or key presses. */
let [before, last] = [never, never]
/** Whether the last key is still down, so that it presses the focused button again and again. */
let isHeld = false
let changedAt = never.time

/**
 * Call this when a tap at the same spot gets another meaning: a dialog opens or closes, or another screen
 * or question opens, or is about to.
 */
export function noteChange() {
  changedAt = performance.now()
}

/** Call this when the learner does something else, such as going back: the next tap doesn't belong to the last one. */
export function endDoubleTap() {
  last = never
}

const notePress = (event: Event) => {
  const {
    clientX: x = 0,
    clientY: y = 0,
    key,
    repeat = false,
  } = event as PointerEvent & KeyboardEvent
  isHeld = repeat
  if (!isHeld) [before, last] = [last, { time: event.timeStamp, key, x, y }]
}

const letGo = () => {
  isHeld = false
}

const isDouble = () =>
  last.time - before.time < doubleTapMs &&
  last.key === before.key &&
  Math.hypot(last.x - before.x, last.y - before.y) < 20

/**
 * Ignores the second click of a double tap, and those of a key that is held down, if the first one opened
 * another screen, or opened or closed a dialog, since they would hit something else.
 */
function dropSecondTap(event: Event) {
  const first = isHeld ? last : before
  if (!event.isTrusted || !(isHeld || isDouble()) || changedAt < first.time) return
  event.preventDefault()
  event.stopPropagation()
}

for (const [name, listener] of [
  ['pointerdown', notePress],
  ['keydown', notePress],
  ['keyup', letGo],
  ['click', dropSecondTap],
] as const) {
  globalThis.document?.addEventListener(name, listener, { capture: true })
}
