/**
 * Counts who needs something to show. It stays while anybody does, but goes when nobody asked again
 * for the given time: a caller that forgot to end must not block the learner.
 */
export class Callers {
  private readonly present = new Set<object>()
  private timer?: ReturnType<typeof setTimeout>

  constructor(
    private readonly changed: () => void,
    private readonly longest?: number,
  ) {}

  get any() {
    return this.present.size > 0
  }

  /** Returns the function that ends this caller's need. */
  begin() {
    const caller = {}
    this.present.add(caller)
    if (this.longest !== undefined) {
      clearTimeout(this.timer)
      this.timer = setTimeout(() => this.endAll(), this.longest)
    }
    this.changed()
    return () => this.end(caller)
  }

  private end(caller: object) {
    if (!this.present.delete(caller)) return
    if (!this.any) clearTimeout(this.timer)
    this.changed()
  }

  private endAll() {
    this.present.clear()
    this.changed()
  }
}
