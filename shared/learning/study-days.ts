import { Day } from '../basics/day'
import type { CardProgress, UserSetting } from '../records'
import { CardType } from '../records/codes'
import type { Id } from '../records/fields'
import { boxAfter } from './review'
import { reviewDays } from './settings'

/** What the days need to know of a card's progress. */
export type AnsweredCard = Pick<
  CardProgress,
  'answerTimes' | 'cardId' | 'cardType' | 'history' | 'realParentId'
>

/** What the learner did on a day. A passage counts by its questions. */
export interface StudyDay {
  /** The number of questions that were answered. */
  readonly practised: number
  /** How many of them were due by then. Practising a question before that is no review. */
  readonly reviewed: number
}

export const idleDay: StudyDay = { practised: 0, reviewed: 0 }

interface Learner {
  readonly setting: UserSetting
  /** The topics of looked-up words, which are due before their first answer. */
  readonly dictionaryIds: readonly Id[]
  /** The midnight of the date on which it was this time where the learner was. */
  dateAt(time: number): number
}

/**
 * What the learner did on each day since a time, from the first to the last. Each question counts once a day. Whether it
 * was due follows from the answers of the days before.
 */
export function studyDays(
  cards: readonly AnsweredCard[],
  since: number,
  { dateAt, dictionaryIds, setting }: Learner,
): Map<number, StudyDay> {
  const passages = new Map(
    cards.flatMap(card =>
      card.cardType === CardType.passage ? [[card.cardId, datesOf(card)] as const] : [],
    ),
  )
  const days = new Map<number, StudyDay>()
  for (const card of cards) {
    if (card.cardType === CardType.passage) continue
    const isPart = card.cardType === CardType.part
    const dates = datesOf(card)
    const planned = isPart ? passages.get(card.realParentId) : dates
    for (const date of dates.keys()) {
      const { practised, reviewed } = days.get(date) ?? idleDay
      days.set(date, {
        practised: practised + 1,
        reviewed: reviewed + Number(planned?.get(date) ?? false),
      })
    }
  }
  return new Map([...days].sort(([one], [other]) => one - other))

  /** The dates on which a card was answered, and whether it was due then. */
  function datesOf({ answerTimes, history, realParentId }: AnsweredCard) {
    const dates = new Map<number, boolean>()
    let box = 1
    for (const [at, time] of answerTimes.entries()) {
      const date = time < since ? undefined : dateAt(time)
      if (date !== undefined && !dates.has(date)) {
        const isDue = at
          ? Day.add(dateAt(answerTimes[at - 1]!), reviewDays(setting, box)) <= date
          : dictionaryIds.includes(realParentId!)
        dates.set(date, isDue)
      }
      box = boxAfter(box, history[at]!)
    }
    return dates
  }
}
