const size = 40

interface Part<T> {
  readonly id: number
  readonly rows: readonly T[]
}

/**
 * Divides a list that grows at its end into parts. Rows stay in their parts when others come and go, since they
 * would be made anew elsewhere.
 */
export class Parts<T> {
  private parts: readonly Part<T>[] = [{ id: 0, rows: [] }]
  private count = 1

  constructor(private readonly keyOf: (row: T) => unknown) {}

  divide(rows: readonly T[]): readonly Part<T>[] {
    const { keyOf, parts } = this
    const known = new Set(parts.flatMap(part => part.rows.map(keyOf)))
    const lastKnown = rows.findLastIndex(row => known.has(keyOf(row)))
    // The first part begins with the list, whatever comes first.
    const left = new Set(rows.slice(1).map(keyOf))
    const starts = new Map(
      parts.slice(1).map(part => [part.rows.map(keyOf).find(key => left.has(key)), part.id]),
    )
    const divided = [{ id: parts[0]!.id, rows: [] as T[] }]
    for (const [place, row] of rows.entries()) {
      const last = divided.at(-1)!
      const start = place ? starts.get(keyOf(row)) : undefined
      if (start !== undefined) divided.push({ id: start, rows: [row] })
      else if (place > lastKnown && last.rows.length >= size) {
        divided.push({ id: this.count++, rows: [row] })
      } else last.rows.push(row)
    }
    this.parts = divided
    return divided
  }
}
