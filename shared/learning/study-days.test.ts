/*
 * Checks how the answers to cards become study days. Each case gives cards and the expected days
 * in order: the number practised, then "r" if any were due, with their number if there are
 * several.
 */
import { expect, test } from 'vitest'
import { Day } from '../basics/day'
import { CardType } from '../records/codes'
import { newUserSetting } from './settings'
import { type AnsweredCard, studyDays } from './study-days'

const first = new Date(2026, 2, 1).getTime()
/** The midnights of March. */
const march = (day: number) => Day.add(first, day - 1)

/** A card that was answered on these days of March, always right. */
const answered = (days: number[], more: Partial<AnsweredCard> = {}): AnsweredCard => ({
  cardId: '1',
  realParentId: '2',
  cardType: CardType.single,
  answerTimes: days.map((day, at) => march(day) + at + 1),
  history: days.map(() => 1),
  ...more,
})
const passage = answered([1, 4], { cardId: '7', cardType: CardType.passage })
const part = { realParentId: '7', cardType: CardType.part }

// In the passage case, both parts are answered on day 4, one of them for the first time. Both
// count as reviewed, because the dates of the passage decide what is due: hence '2r2'. The passage
// itself isn't counted. Answers on days 1 and 3 give no "r", as the interval hasn't passed by
// then.
test.each([
  ['a new question, and its reviews, also a late one', [answered([1, 4, 20])], '1 1r 1r'],
  ['before it is due', [answered([1, 3])], '1 1'],
  ['several times a day', [answered([1, 1, 20, 20])], '1 1r'],
  ['right after a mistake', [answered([1, 2], { history: [0, 1] })], '1 1r'],
  ['the questions of a passage', [passage, answered([1, 4], part), answered([4], part)], '1 2r2'],
  ['a looked-up word', [answered([1], { realParentId: '5' })], '1r'],
])('a day tells what was practised and reviewed: %s', (_, cards, told) => {
  const dictionaryIds = ['5']
  const days = studyDays(cards, first, {
    setting: newUserSetting('', false),
    dictionaryIds,
    dateAt: Day.start,
  })
  const shown = [...days.values()].map(({ practised, reviewed }) =>
    [practised, reviewed > 0 ? 'r' : '', reviewed > 1 ? reviewed : ''].join(''),
  )
  expect(shown.join(' ')).toBe(told)
})
