interface Press {
  readonly time: number
  /** The key, or where the finger was. */
  readonly key?: string
  readonly x: number
  readonly y: number
}

const never: Press = { time: Number.NEGATIVE_INFINITY, x: 0, y: 0 }
/** The last two presses of a finger or key. */
let [before, last] = [never, never]
let openedAt = never.time
let closedAt = never.time

/** A dialog opens, or is about to. */
export function noteOpening() {
  openedAt = performance.now()
}

export function noteClosing() {
  closedAt = performance.now()
}

const notePress = (event: Event) => {
  const { clientX: x = 0, clientY: y = 0, key } = event as PointerEvent & KeyboardEvent
  ;[before, last] = [last, { time: event.timeStamp, key, x, y }]
}

const isDouble = () =>
  last.time - before.time < 200 &&
  last.key === before.key &&
  Math.hypot(last.x - before.x, last.y - before.y) < 20

/** Where the first of two quick taps opened or closed a dialog, the second wasn't meant for what is there now. */
function dropSecondTap(event: Event) {
  // A finger still meets the closing dialog, while keys have gone back to what was there before.
  const changedAt = last.key ? Math.max(openedAt, closedAt) : openedAt
  if (!event.isTrusted || !isDouble() || changedAt < before.time) return
  event.preventDefault()
  event.stopPropagation()
}

for (const [name, listener] of [
  ['pointerdown', notePress],
  ['keydown', notePress],
  ['click', dropSecondTap],
] as const) {
  globalThis.document?.addEventListener(name, listener, { capture: true })
}
