/** Fails when a task gives no sign of life for that long; each call of `alive` begins the wait anew. */
export function withPatience<T>(ms: number, task: (alive: () => void) => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const alive = () => {
      clearTimeout(timer)
      timer = setTimeout(() => reject(new Error(`No answer for ${ms / 1000} s`)), ms)
    }
    alive()
    task(alive)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer))
  })
}
