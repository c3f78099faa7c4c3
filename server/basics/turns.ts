/** Work goes on for so long until others get their turn. */
export const longestWorkMs = 5

const waiting: (() => void)[] = []

/**
 * Lets others have their turn. Only one waiting call goes on in each round of the event loop, since Node.js
 * accepts only one new connection a round.
 */
export function nextTurn() {
  return new Promise<void>(goOn => {
    if (waiting.push(goOn) === 1) setImmediate(wakeNext)
  })
}

function wakeNext() {
  waiting.shift()!()
  if (waiting.length) setImmediate(wakeNext)
}

/** Runs work that may be long step by step, and returns its result. */
export async function inTurns<T>(steps: Generator<void, T>): Promise<T> {
  let start = performance.now()
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value
    if (performance.now() - start < longestWorkMs) continue
    await nextTurn()
    start = performance.now()
  }
}
