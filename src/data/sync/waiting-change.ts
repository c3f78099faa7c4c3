import type { UserSetting, Waiting } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import type { Json } from '../../../shared/records/json'

export type MarkName = 'bookmarked' | 'ignored'

/**
 * What a waiting change tells beyond its record's own row. `Waiting` and `Sent` store it as a text. Apps are updated
 * while changes wait, so each of these forms must stay readable.
 */
export type ChangeContent =
  /** Nothing: the row has it all. */
  | { readonly is: 'row' }
  /** The deleted record, whose row is gone. */
  | { readonly is: 'deletion'; readonly value: Json }
  /** A mark that the learner gave to a card or removed. */
  | {
      readonly is: 'mark'
      readonly value: { readonly mark: MarkName; readonly cardId: Id; readonly isSet: boolean }
    }
  /** The texts that a note replaces, its own being the last. A number is the time up to which it replaces all. */
  | { readonly is: 'texts'; readonly value: readonly (string | number)[] }
  /** The settings that the learner changed. */
  | { readonly is: 'settings'; readonly value: Partial<UserSetting> }
  /** What was added to a record's sum. */
  | { readonly is: 'gain'; readonly value: number }
  /** The answers to add to the statistics of a topic. */
  | { readonly is: 'count'; readonly value: Json }
  /** The records in an unanswered request, which is repeated as it was. */
  | { readonly is: 'request'; readonly value: readonly Json[] }

/** What the changes of a table contain, if their rows don't tell everything. */
export type ChangeKind = Exclude<ChangeContent['is'], 'row'>

/** A row of `Waiting` with what it tells. */
export interface WaitingChange extends Omit<Waiting, 'content'> {
  readonly content: ChangeContent
}

export const readChange = (kind: ChangeKind, row: Waiting): WaitingChange => {
  const content = row.content ? { is: kind, value: JSON.parse(row.content) } : { is: 'row' }
  return { ...row, content: content as ChangeContent }
}

export const writeChange = (change: WaitingChange): Waiting => {
  const { content } = change
  return { ...change, content: content.is === 'row' ? '' : JSON.stringify(content.value) }
}
