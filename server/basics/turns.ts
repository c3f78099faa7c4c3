/** Work goes on for so long until others get their turn. */
export const longestWorkMs = 5

interface Waiting {
  readonly begun: number
  readonly goOn: () => void
}

const waiting: Waiting[] = []
let isTurnOfNewest = false

/**
 * Lets others have their turn. Only one waiting call goes on in each round of the event loop, since Node.js
 * accepts only one new connection a round. By turns, that is the one that has waited longest and the one that has
 * `begun` last: most calls end soon, and needn't wait for the few long ones.
 */
export function nextTurn(begun: number) {
  return new Promise<void>(goOn => {
    if (waiting.push({ begun, goOn }) === 1) setImmediate(wakeNext)
  })
}

function wakeNext() {
  isTurnOfNewest = !isTurnOfNewest
  const newest = waiting.reduce((one, other) => (other.begun > one.begun ? other : one))
  const [next] = waiting.splice(isTurnOfNewest ? waiting.indexOf(newest) : 0, 1)
  next!.goOn()
  if (waiting.length) setImmediate(wakeNext)
}

/** Runs work that may be long step by step, and returns its result. `begun` is when its call began. */
export async function inTurns<T>(steps: Generator<void, T>, begun: number): Promise<T> {
  let start = performance.now()
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value
    if (performance.now() - start < longestWorkMs) continue
    await nextTurn(begun)
    start = performance.now()
  }
}
