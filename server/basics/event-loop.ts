/** Code that runs longer than this yields, so that other calls go on. */
export const longestBlockMs = 5

interface Yielded {
  readonly begun: number
  readonly resume: () => void
}

const yielded: Yielded[] = []
let isNewestNext = false

/**
 * Yields to the event loop, for a call that has `begun` then. Only one call resumes in each round of the loop, since
 * Node.js accepts only one new connection a round. It is alternately the one that has waited longest and the one that
 * has begun last: most calls end soon, and needn't wait for the few long ones.
 */
export function yieldToOthers(begun: number) {
  return new Promise<void>(resume => {
    if (yielded.push({ begun, resume }) === 1) setImmediate(resumeNext)
  })
}

function resumeNext() {
  isNewestNext = !isNewestNext
  const newest = yielded.reduce((one, other) => (other.begun > one.begun ? other : one))
  const [next] = yielded.splice(isNewestNext ? yielded.indexOf(newest) : 0, 1)
  next!.resume()
  if (yielded.length) setImmediate(resumeNext)
}

/** Runs work that may be long, yields between its steps, and returns its result. `begun` is when its call began. */
export async function runYielding<T>(steps: Generator<void, T>, begun: number): Promise<T> {
  let start = performance.now()
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value
    if (performance.now() - start < longestBlockMs) continue
    await yieldToOthers(begun)
    start = performance.now()
  }
}
