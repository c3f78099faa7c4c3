import type { CardProgress } from '../records'
import { CardType } from '../records/codes'
import type { Id } from '../records/fields'

/** What counts of a card's progress for its topics. */
export type Learnt = Pick<CardProgress, 'boxNum' | 'cardType' | 'progress'>

/** How much of a card is learnt in each box, in percent. From box 3 on, it is learnt. */
const percentOfBox = [0, 0, 67]

const shareOfBox = ({ boxNum }: Learnt) => percentOfBox[boxNum] ?? 100

/**
 * How much of a topic is learnt, in percent. Passages count by their own progress. Ignored cards don't count.
 */
export function learntPercent(
  cardCount: number,
  cardIds: readonly Id[],
  ignored: ReadonlySet<Id>,
  learnt: ReadonlyMap<Id, Learnt>,
) {
  const own = cardIds.filter(id => ignored.has(id))
  const count = cardCount - own.length
  if (count <= 0) return cardCount > 0 ? 100 : 0
  const asked = cardIds.flatMap(id => (ignored.has(id) ? [] : (learnt.get(id) ?? [])))
  const isRead = asked.length > 0 && asked.every(({ cardType }) => cardType === CardType.passage)
  const shareOf = isRead ? ({ progress }: Learnt) => progress : shareOfBox
  const sum = asked.reduce((total, card) => total + shareOf(card), 0)
  const before = own.flatMap(id => learnt.get(id) ?? []).map(shareOf)
  const percent = average(sum, count, before)
  return percent > 0 && !isRead ? Math.max(Math.trunc(percent), 1) : Math.trunc(percent)
}

/**
 * What was learnt of a card before it was ignored counts as long as it raises the average, so that ignoring
 * never takes a finished level away.
 */
function average(sum: number, count: number, ofIgnored: readonly number[]) {
  let [all, counted] = [sum, count]
  for (const share of ofIgnored.toSorted((a, b) => b - a)) {
    if (share * counted <= all) break
    all += share
    counted++
  }
  return all / counted
}
