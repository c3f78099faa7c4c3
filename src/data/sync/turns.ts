/** Runs tasks one after the other. */
export class Turns {
  private last: Promise<unknown> = Promise.resolve()

  /** `alone` runs a task while other windows of the app wait, too. */
  constructor(private readonly alone = <T>(work: () => Promise<T>) => work()) {}

  take<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.last.then(() => this.alone(work))
    this.last = turn.catch(() => {})
    return turn
  }
}
