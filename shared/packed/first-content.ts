import type { Json } from '../records/json'

/** The records for the first question, in a small file that loads long before the full content. */
export interface FirstContent {
  readonly topics: readonly Json[]
  readonly lists: readonly Json[]
  readonly cards: readonly Json[]
}
