/**
 * Counts the callers that need something to be visible. It stays until all of them have finished, or
 * until `longest` has passed since the last call, in case a caller never finishes.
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

  /** Registers a caller. Returns the function to call when it has finished. */
  add() {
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
