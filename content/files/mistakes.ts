/** Collects all mistakes in the source, so that they can be reported together. */
export class Mistakes {
  private readonly errors: string[] = []
  /** What works, but could be better. */
  readonly warnings: string[] = []

  add(file: string, line: number, reason: string) {
    this.errors.push(`${file}:${line}: ${reason}`)
  }

  warn(file: string, line: number, reason: string) {
    this.warnings.push(`${file}:${line}: ${reason}`)
  }

  throwIfAny() {
    if (this.errors.length) throw new SourceError(this.errors)
  }
}

export class SourceError extends Error {
  constructor(readonly mistakes: readonly string[]) {
    super(mistakes.join('\n'))
  }
}
