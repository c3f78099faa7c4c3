/*
 * Checks how topics count cards and links, when they are passed, and which time a finished game
 * gets.
 */
import { expect, test } from 'vitest'
import { dayMs } from '../basics/day'
import { Topic } from '../records'
import {
  afterVisit,
  countCards,
  countDriveLinks,
  countVideoLinks,
  endOfGame,
  isPassed,
  newTopicHistory,
  setChildTopics,
} from './topics'

const folder = () => {
  const topic = Topic.create({ id: '1', name: 'Verbs' })
  const child = (priority: number, totalCardNum: number) => Topic.create({ priority, totalCardNum })
  setChildTopics(topic, [child(5, 3), child(1, 4)])
  return topic
}

test('a folder counts the cards of its topics, which stand by priority', () => {
  // The folder has no cards of its own, so its topics are summed: 3 + 4.
  expect(countCards(folder())).toBe(7)
  expect(folder().childTopics.map(({ priority }) => priority)).toEqual([1, 5])
})

test('links to documents and videos are counted, bare addresses are not', () => {
  const description =
    'See https://youtu.be/a, https://vimeo.com/1 and https://docs.google.com/d/2, or https://vimeo.com/'
  const topic = Topic.create({ description })
  // A link needs at least one character after the host's slash, so the last address doesn't count.
  expect([countVideoLinks(topic), countDriveLinks(topic)]).toEqual([2, 1])
})

test('a topic is passed until it gets new cards', () => {
  const topic = Topic.create({ id: '2', parentId: '1', totalCardNum: 10 })
  const learner = { id: 'u1', name: 'Ann' }
  topic.progress = afterVisit(topic, learner, '9', 100)
  expect(topic.progress).toMatchObject({ id: '1_2_u1', viewNum: 1, passed: 1, progress: 100 })
  expect(isPassed(topic)).toBe(true)
  topic.totalCardNum = 11
  // The visit stored 10 as `lastChildCardNum`; 11 cards now exceed it, although `passed` is still
  // 1.
  expect(isPassed(topic)).toBe(false)
  expect(afterVisit(topic, learner, '9')).toMatchObject({ viewNum: 2, progress: 100 })
})

test('a game ends when its device says, unless that clock was days ahead', () => {
  const end = Date.UTC(2026, 2, 9)
  // The id keeps `end`, while `lastUpdate` is earlier by `aheadMs`. Half a day is within the
  // tolerance, so `end` is taken from the id; at 30 days `lastUpdate` wins.
  const ends = [0, dayMs / 2, 30 * dayMs].map(aheadMs =>
    endOfGame({ ...newTopicHistory('u1', '2', 17, end), lastUpdate: end - aheadMs }),
  )
  expect(ends).toEqual([end, end, end - 30 * dayMs])
})
