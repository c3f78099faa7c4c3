/*
 * Feeds logs of answers to `recordGame` and `recordLostGame` and checks what they leave in a
 * `MemoryGameData`: boxes, progress, due counts, statistics, points and histories. Each test gets
 * its own data with ten cards, so it may change them freely. The second group first keeps a log
 * with `keepLog`, as a game does that was cut off, and checks that it is recorded once and not
 * lost on failure.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { Day } from '../model/day'
import { Topic } from '../model/records'
import type { GameLog } from './data'
import { card } from './engine/fixtures'
import type { Answer } from './engine/round'
import { MemoryGameData } from './memory'
import { recordGame, recordLostGame } from './record'

/**
 * Months count from 0, so 2 is March. Noon leaves room on both sides before the day changes.
 */
const noon = new Date(2026, 2, 27, 12).getTime()
const today = Day.start(noon)

/** A practice of topic 1, an answer each millisecond. */
function logOf(answers: [id: number, right: boolean][], time = noon): GameLog {
  return {
    userId: 'u',
    appId: '7',
    topicId: '1',
    topicIds: ['1'],
    answers: answers.map(
      ([id, right], index): Answer => ({
        cardId: String(id),
        database: 2,
        topicId: '1',
        parentId: '10',
        right,
        gameType: 3,
        skill: '-100',
        points: right ? 3 : -1,
        time: time + index,
      }),
    ),
  }
}

let data: MemoryGameData
beforeEach(() => {
  const cards = Array.from({ length: 10 }, (_, index) => card(index))
  data = new MemoryGameData(cards, Topic.create({ id: '1', name: 'Rivers', totalCardNum: 10 }))
})

/**
 * The due counts by their distance from today, so that 3 stands for the day three days after the
 * game.
 */
const dueCounts = () =>
  new Map([...data.days].map(([day, { cardNums }]) => [Day.between(today, day), cardNums]))

describe('a recorded game', () => {
  test('moves cards, reviews, counts and points together', async () => {
    await recordGame(
      data,
      logOf([
        [0, true],
        [1, false],
        [2, true],
        [1, true],
      ]),
    )
    const boxes = data.boxes.get('10')!
    // Card 1 was wrong first and right later, and still ends in the same box as the two that were
    // right at once.
    expect(boxes.cardBox2).toEqual(['0', '1', '2'])
    expect(boxes.cardBox0).toHaveLength(7)
    expect(data.progress.get('1')).toMatchObject({
      id: '7_1_u',
      history: [0, 1],
      boxNum: 2,
      reviewDate: Day.add(noon, 3),
      parentId: '1',
      realParentId: '10',
    })
    expect(dueCounts()).toEqual(new Map([[3, 3]]))
    expect(data.topic.progress).toMatchObject({ progress: 20, viewNum: 1, passed: 0 })
    expect(data.statistics.get('1')).toMatchObject({ answerNum: 4, correctNum: 3 })
    expect(data.statistics.get('-100')).toMatchObject({ answerNum: 4, incorrectNum: 1 })
    expect(data.profile.experience).toBe(9)
    expect(data.histories.map(history => [history.parentId, history.score])).toEqual([
      ['1', 9],
      ['10', 9],
    ])
  })

  // The first game makes card 0 due on day 3. The second, played on that day, moves it to day 6:
  // day 3 falls to 0 due and 1 studied although the card was asked three times, while the
  // statistics count all 1 + 3 = 4 answers.
  test('moves the due count from the day before the game, however often a card was asked', async () => {
    await recordGame(data, logOf([[0, true]]))
    await recordGame(
      data,
      logOf(
        [
          [0, false],
          [0, false],
          [0, true],
        ],
        Day.add(noon, 3),
      ),
    )
    expect(dueCounts()).toEqual(
      new Map([
        [3, 0],
        [6, 1],
      ]),
    )
    expect(data.days.get(Day.add(today, 3))?.cardNumsStudied).toBe(1)
    expect(data.statistics.get('1')?.answerNum).toBe(4)
  })

  test('leaves an ignored card out of the boxes', async () => {
    const boxes = data.boxes.get('10')!
    // Changes the stored boxes in place. Card 0 comes first in its box, so `slice(1)` takes out
    // just that one.
    Object.assign(boxes, { cardIgnores: ['0'], cardBox0: boxes.cardBox0.slice(1) })
    await recordGame(data, logOf([[0, true]]))
    expect(data.boxes.get('10')!.cardBox2).toEqual([])
  })

  test('files a bad score under the topic alone', async () => {
    await recordGame(data, logOf([[0, false]]))
    expect(data.histories.map(history => history.score)).toEqual([-1])
    expect(data.profile.experience).toBe(1)
  })
})

describe('a game that the app was ended in', () => {
  test('is recorded at the next start, once', async () => {
    await data.keepLog(logOf([[0, true]]))
    await recordLostGame(data)
    await recordLostGame(data)
    expect(data.log).toBeUndefined()
    expect(data.progress.get('0')?.history).toEqual([1])
  })

  // As if the app had ended after saving but before the log was removed. Recording it twice would
  // give 4 answers instead of 2.
  test('is not recorded again when only its note was left', async () => {
    const log = logOf([
      [0, true],
      [1, true],
    ])
    await recordGame(data, log)
    await data.keepLog(log)
    await recordLostGame(data)
    expect(data.log).toBeUndefined()
    expect(data.statistics.get('1')?.answerNum).toBe(2)
  })

  test('stays noted when saving fails', async () => {
    await data.keepLog(logOf([[0, true]]))
    // Replaces `save` on this test's data alone, as `beforeEach` makes another for the next test.
    // The log has to outlive the error, or the answers couldn't be recorded at a later start.
    data.save = () => Promise.reject(new Error('disk full'))
    await expect(recordLostGame(data)).rejects.toThrow('disk full')
    expect(data.log?.answers).toHaveLength(1)
  })
})
