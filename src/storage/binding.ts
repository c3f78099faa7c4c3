import type { PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Value } from '../../shared/records/row'

/** In bytes. A longer text is bound by itself. */
const size = 64 * 1024

/** Binds the values of one row, which begin at `start`. The row must be stored before the next one is bound. */
export type Binding = (
  statement: PreparedStatement,
  values: readonly Value[],
  start: number,
) => void

/**
 * `Statement.bind` reserves memory for each text, which takes longer than storing it.
 */
export function createBinding({ capi, wasm }: Sqlite3Static): Binding {
  const memory = wasm.alloc(size)
  const encoder = new TextEncoder()
  return (statement, values, start) => {
    const width = statement.parameterCount
    let used = 0
    for (let index = 0; index < width; index++) {
      const value = values[start + index]!
      // UTF-8 takes at most three bytes for each unit of a text.
      if (typeof value === 'string' && value.length * 3 <= size - used) {
        const place = Number(memory) + used
        // A long text before may have made the memory grow, which replaces the array.
        const room = wasm.heap8u().subarray(place, Number(memory) + size)
        const { written = 0 } = encoder.encodeInto(value, room)
        capi.sqlite3_bind_text(statement, index + 1, place, written, capi.SQLITE_STATIC)
        used += written
      } else statement.bind(index + 1, value)
    }
  }
}
