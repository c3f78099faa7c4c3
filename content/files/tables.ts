import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** The cells of each row of a table in `tables/`. */
export const readTable = (name: string) =>
  readFileSync(join(import.meta.dirname, '..', 'tables', name), 'utf8')
    .trim()
    .split('\n')
    .map(line => line.split(','))
