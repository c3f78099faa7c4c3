/** Runs tasks one after the other. */
export class Mutex {
  private last: Promise<unknown> = Promise.resolve()

  /** `guard` runs each task, and can also lock out the app's other windows. */
  constructor(private readonly guard = <T>(task: () => Promise<T>) => task()) {}

  /** Waits for the earlier tasks, and returns the result of this one. A task must not call this itself. */
  runExclusive<T>(task: () => Promise<T>): Promise<T> {
    const result = this.last.then(() => this.guard(task))
    this.last = result.catch(() => {})
    return result
  }
}
