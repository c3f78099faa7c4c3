import { hasPractice } from '../../shared/learning/topics'
import type { FirstContent } from '../../shared/packed/first-content'
import { Card, CardData, Topic } from '../../shared/records'
import { TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { type Json, toJson } from '../../shared/records/json'
import type { RecordType } from '../../shared/records/record'
import type { ContentRecords } from './topic-records'

/**
 * The content for a new learner's first screen: all tabs, the topics of the first tab, and the cards
 * that the home screen offers.
 */
export function toFirstContent({ topics, lists, cards }: ContentRecords): FirstContent {
  const [root] = topics
  const tabs = topics.filter(({ parentId }) => parentId === root!.id)
  const hasPackages = tabs.some(({ type }) => type === TopicType.package)
  const end = hasPackages || !tabs[1] ? topics.length : topics.indexOf(tabs[1])
  const inside = topics.slice(2, end).filter(topic => !tabs.includes(topic))
  const offered = firstGame(inside.filter(hasPractice))
  return {
    // Without theory pages, which are loaded later with the full content.
    topics: [...tabs, ...inside].map(topic => shortJson(Topic, { ...topic, contents: [] })),
    lists: lists.filter(({ id }) => offered.has(id!)).map(list => shortJson(CardData, list)),
    cards: cards
      .filter(({ parentId }) => offered.has(parentId!))
      .map(card => shortJson(Card, card)),
  }
}

/** The ids of the first topics that have enough cards together for a whole game, also after some were answered. */
function firstGame(topics: readonly Topic[]): ReadonlySet<Id> {
  const wanted = 2 * (topics[0]?.questionPracticeNum ?? 0)
  let count = 0
  const enough = topics.findIndex(({ totalCardNum }) => {
    count += totalCardNum
    return count >= wanted
  })
  return new Set(topics.slice(0, enough + 1).map(({ id }) => id!))
}

/** Leaves out fields without a value. */
const shortJson = (type: RecordType, record: object): Json =>
  Object.fromEntries(
    Object.entries(toJson(type, record)).filter(([, value]) => value !== '' && !isEmptyList(value)),
  )

const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length
