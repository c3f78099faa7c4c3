import type { Reporter, Vitest } from 'vitest/node'

/**
 * Ends the tests when a file takes longer than this, and names it. No timeout of Vitest stops an endless loop, or an
 * import that waits for ever.
 */
export function endStuckFiles(mostMinutes: number): Reporter {
  const timers = new Map<string, NodeJS.Timeout>()
  let vitest: Vitest
  async function end(file: string) {
    console.error(`${file} has not ended after ${mostMinutes} minutes. All tests are stopped.`)
    process.exitCode = 1
    // Vitest asks politely first, and kills at the second time.
    await Promise.all([0, 1].map(() => vitest.cancelCurrentRun('keyboard-input')))
  }
  return {
    onInit(started) {
      vitest = started
    },
    onTestModuleQueued({ id, relativeModuleId }) {
      timers.set(id, setTimeout(() => end(relativeModuleId), mostMinutes * 60_000).unref())
    },
    onTestModuleEnd({ id }) {
      clearTimeout(timers.get(id))
    },
  }
}
