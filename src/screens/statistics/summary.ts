import { type Random, shuffled } from '../../../shared/basics/random'
import type { CardUserStatistic, MyCardData } from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import type { CardIds } from '../../core/places'
import type { LastAnswers } from '../../data/learner/card-progress'

/** A question, identified by the code of its database and its id. */
export type CardRef = readonly [database: number, id: Id]

export interface Summary {
  answers: number
  corrects: number
  incorrects: number
  /** All answered questions, a passage as one; `right` and `wrong` depend on the last answer. */
  all: readonly CardRef[]
  right: readonly CardRef[]
  wrong: readonly CardRef[]
  bookmarks: readonly CardRef[]
  ignored: readonly CardRef[]
  /** Whether the learner has answered a passage. */
  hasPassages: boolean
}

/** Summarises the learner's answers and marks. Ignored questions appear only in `ignored`. */
export function summarise(
  statistics: readonly CardUserStatistic[],
  last: LastAnswers,
  marks: readonly MyCardData[],
): Summary {
  const sum = (field: 'answerNum' | 'correctNum' | 'incorrectNum') =>
    statistics.reduce((total, statistic) => total + statistic[field], 0)
  const marked = (field: 'cardBookmarks' | 'cardIgnores') =>
    unique(marks.flatMap(mark => (mark.database > 0 ? [[mark.database, mark[field]]] : [])))
  const ignored = marked('cardIgnores')
  const right = without(ignored, unique(last.right))
  const wrong = without(ignored, unique(last.wrong))
  return {
    answers: sum('answerNum'),
    corrects: sum('correctNum'),
    incorrects: sum('incorrectNum'),
    all: [...right, ...wrong],
    right,
    wrong,
    bookmarks: marked('cardBookmarks'),
    ignored,
    hasPassages: last.hasPassages,
  }
}

const lists = ['all', 'right', 'wrong', 'bookmarks', 'ignored'] as const

/** The content's cards in all lists. */
export const contentIdsIn = (summary: Summary): Id[] => [
  ...new Set(lists.flatMap(name => summary[name].filter(isOfContent).map(([, id]) => id))),
]

/** Leaves out content cards that can't be shown. The answers to them still count. */
export function withoutMissing(summary: Summary, missing: ReadonlySet<Id>): Summary {
  const left = (list: readonly CardRef[]) =>
    list.filter(card => !isOfContent(card) || !missing.has(card[1]))
  return { ...summary, ...Object.fromEntries(lists.map(name => [name, left(summary[name])])) }
}

const isOfContent = ([database]: CardRef) => database === SourceCode.content

const keyOf = (card: CardRef) => card.join()

/** Leaves out duplicates, since a question can have marks in several topics. */
const unique = (groups: readonly (readonly [number, readonly Id[]])[]): CardRef[] => [
  ...new Map(
    groups
      .flatMap(([database, ids]) => ids.map((id): CardRef => [database, id]))
      .map(card => [keyOf(card), card]),
  ).values(),
]

function without(others: readonly CardRef[], list: readonly CardRef[]) {
  const left = new Set(others.map(keyOf))
  return list.filter(card => !left.has(keyOf(card)))
}

/** Picks random questions for a game. A `count` of 0 means all. */
export function pickCards(list: readonly CardRef[], count: number, random?: Random): CardIds {
  const picked = count > 0 && list.length > count ? shuffled(list, random).slice(0, count) : list
  const ids = new Map<number, Id[]>()
  for (const [database, id] of picked) ids.set(database, [...(ids.get(database) ?? []), id])
  return ids
}

export const percentOf = (part: number, whole: number) =>
  whole > 0 ? Math.floor((part * 100) / whole) : 0
