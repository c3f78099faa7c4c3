/*
 * Pins down how reviews are spread over days, with small tables of day offsets counted from one
 * fixed midnight. Short questions and texts are planned separately and then share the same daily
 * limit, so the cases go from counts alone to picked cards, to texts, and to both together.
 */
import { expect, test } from 'vitest'
import { Day } from '../basics/day'
import { CardProgress } from '../records'
import { type DueText, newPerDay, planTexts, reviewsOf, spreadReviews } from './review-plan'
import { newUserSetting } from './settings'

const today = Day.start(new Date(2026, 2, 27).getTime())
const day = (days: number) => Day.add(today, days)

// Each row holds due counts, the number already reviewed today, and the expected spread. In the
// holiday row 103 + 5 questions fill three days with 30 and leave 18, while day 9 keeps its own 3.
// Reviews done today shrink only today's room, never below zero.
test.each([
  [
    'few',
    [
      [0, 9],
      [2, 30],
    ],
    0,
    [
      [0, 9],
      [2, 30],
    ],
  ],
  [
    'a holiday',
    [
      [0, 103],
      [1, 5],
      [9, 3],
    ],
    0,
    [
      [0, 30],
      [1, 30],
      [2, 30],
      [3, 18],
      [9, 3],
    ],
  ],
  [
    'what today has seen',
    [[0, 25]],
    20,
    [
      [0, 10],
      [1, 15],
    ],
  ],
  ['more than today asked for', [[0, 25]], 45, [[1, 25]]],
  [
    'a busy day to come',
    [[5, 31]],
    30,
    [
      [5, 30],
      [6, 1],
    ],
  ],
])('%s', (_, due, reviewed, expected) => {
  const daysOf = (counts: number[][]) => new Map(counts.map(([at, count]) => [day(at!), count!]))
  expect(spreadReviews(daysOf(due), new Map(), today, reviewed)).toEqual(daysOf(expected))
})

test('the most urgent come first, and each day has those that the days before it left', () => {
  const cards = (count: number, box: number, due: number) =>
    Array.from({ length: count }, () => CardProgress.create({ boxNum: box, reviewDate: day(due) }))
  const due = [...cards(20, 4, -5), ...cards(20, 1, -5), ...cards(5, 1, 0), ...cards(2, 1, 1)]
  const boxesOn = (date: number, reviewed = 0) => {
    const byThen = due.filter(({ reviewDate }) => reviewDate <= day(date))
    const reviews = reviewsOf(
      day(date),
      byThen,
      new Map(),
      newUserSetting('u', false),
      today,
      reviewed,
    )
    return reviews.map(({ boxNum }) => boxNum)
  }

  // Today's list is not cut at 30: all 45 due cards come, by lateness relative to their interval.
  expect(boxesOn(0)).toEqual([...Array(20).fill(1), ...Array(20).fill(4), ...Array(5).fill(1)])
  // Today takes 30 of the 45, so 15 are left and 2 fall due.
  expect(boxesOn(1)).toHaveLength(17)
  // With 30 already reviewed, today has no room, so all 47 wait and the limit cuts them.
  expect(boxesOn(1, 30)).toHaveLength(30)
})

test('a day has few texts, and fewer short questions for each', () => {
  const textsOf = (...questions: number[]) =>
    [0, -3, 0, 4].map((at, index) => ({
      progress: CardProgress.create({ cardId: String(index), reviewDate: day(at) }),
      questions: questions[index]!,
    }))
  const planned = (texts: DueText[], read = 0) =>
    Object.fromEntries(
      [...planTexts(texts, today, read)].map(([at, own]) => [
        Day.between(today, at),
        own.map(({ progress }) => progress.cardId).join(),
      ]),
    )
  expect(planned(textsOf(5, 5, 5, 5))).toEqual({ 0: '1,0', 1: '2', 4: '3' })
  expect(planned(textsOf(5, 5, 5, 5), 5)).toEqual({ 0: '1', 1: '0,2', 4: '3' })
  expect(planned(textsOf(3, 3, 3, 3))).toEqual({ 0: '1,0,2', 4: '3' })
  // The text with 12 questions exceeds the limit of 10 but is still planned, since a day's first
  // text is always accepted; 3 + 9 is too many for one day.
  expect(planned(textsOf(3, 12, 9, 12))).toEqual({ 0: '1', 1: '0', 2: '2', 4: '3' })

  const plan = planTexts(textsOf(5, 5, 5, 5), today, 0)
  const short = new Map([[today, 50]])
  // Texts take 10 and 5 places on the first two days, leaving room for 20 and 25 short questions;
  // the last 5 follow, then the text of day 4.
  expect([...spreadReviews(short, plan, today, 0).values()]).toEqual([30, 30, 5, 5])
})

test('the more reviews are late, the fewer new questions come', () => {
  // Every full 30 late reviews raise the divisor by one, rounding up: 60 gives 10 / 3, so 4. From
  // 120 on there are none.
  expect([0, 29, 30, 60, 90, 120, 500].map(late => newPerDay(10, late))).toEqual([
    10, 10, 5, 4, 3, 0, 0,
  ])
})
