import { expect, test } from 'vitest'
import { Day } from '../basics/day'
import { CardProgress } from '../records'
import { byUrgency, newPerDay, passagesForToday, turnOfReviews } from './review-plan'
import { newUserSetting } from './settings'

const passagesOf = (...questions: number[]) => questions.map(count => ({ questions: count }))

test.each([
  { what: 'a game of reviews comes first', due: 5, turn: 'first' },
  { what: 'two reviews come after something new', due: 2, turn: 'last' },
  { what: 'a short passage does, too', due: 4, passages: [4], read: 9, turn: 'last' },
  { what: 'there is none', due: 0, turn: 'over' },
  { what: 'after two days without anything new, this comes first', due: 9, days: 2, turn: 'last' },
  { what: 'unless many reviews wait', due: 35, days: 3, turn: 'first' },
  { what: 'or it has been asked by now', due: 9, days: 2, practised: 10, turn: 'first' },
  { what: 'reviews go on until there were thirty', due: 80, reviewed: 29, turn: 'first' },
  { what: 'the others wait in the calendar', due: 80, reviewed: 30, turn: 'over' },
  { what: 'so do further passages', due: 12, passages: [6, 6], read: 8, turn: 'over' },
  { what: 'short questions go on without them', due: 13, passages: [6, 6], read: 8, turn: 'first' },
])('$what', ({ turn, passages = [], reviewed = 0, practised = reviewed, ...counts }) => {
  const { due, read = 0, days: daysOfReviews = 0 } = counts
  const reviews = {
    due,
    passages: passagesOf(...passages),
    reviewed,
    read,
    practised,
    daysOfReviews,
  }
  expect(turnOfReviews(reviews, 10)).toBe(turn)
})

test.each([
  [[5, 5, 5], 0, [5, 5]],
  [[5, 5, 5], 5, [5]],
  [[12, 5], 0, [12]],
  [[12, 5, 3], 2, [5, 3]],
])('of passages with %j questions, %d read already, a day asks %j', (passages, read, asked) => {
  expect(passagesForToday(passagesOf(...passages), { due: 30, read }, 10)).toEqual(
    passagesOf(...asked),
  )
})

test('the more reviews wait, the fewer new questions come, but always some', () => {
  expect([0, 5, 10, 20, 500].map(waiting => newPerDay(10, waiting))).toEqual([10, 7, 5, 4, 3])
})

test('five days late is urgent after an interval of a day, but not after several weeks', () => {
  const today = Day.start(Date.now())
  const due = [4, 1, 1].map((boxNum, index) =>
    CardProgress.create({ boxNum, reviewDate: Day.add(today, [-5, 0, -5][index]!) }),
  )
  expect(byUrgency(due, newUserSetting('u', false), today)).toEqual([due[2], due[0], due[1]])
})
