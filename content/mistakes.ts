/** Collects all mistakes in the source, so that they can be reported together. */
export class Mistakes {
  private readonly lines: string[] = []

  add(file: string, line: number, reason: string) {
    this.lines.push(`${file}:${line}: ${reason}`)
  }

  throwIfAny() {
    if (this.lines.length) throw new SourceError(this.lines)
  }
}

export class SourceError extends Error {
  constructor(readonly mistakes: readonly string[]) {
    super(mistakes.join('\n'))
  }
}
