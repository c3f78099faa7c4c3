/** Rejects if the task takes longer than this. */
export function withPatience<T>(ms: number, task: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`No answer for ${ms / 1000} s`)), ms)
    task.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
