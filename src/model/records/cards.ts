import { id, list, maybeTime } from '../fields'
import { type RecordOf, record } from '../record'

/** The ordered cards of one topic. */
export const CardData = record(
  'com.tavrin.shared.model.CardData',
  1931091220,
  {
    cardIds: list(id),
    id: id(),
    lastUpdate: maybeTime(),
    parentId: id(),
  },
  { status: 1 },
)
export interface CardData extends RecordOf<typeof CardData> {}
