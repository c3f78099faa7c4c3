import { type Random, shuffled } from '../../../shared/basics/random'
import type { CardUserStatistic, MyCardData } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import type { CardIds } from '../../core/places'

/** A question, identified by the code of its database and its id. */
export type Entry = readonly [database: number, id: Id]

export interface Summary {
  answers: number
  corrects: number
  incorrects: number
  /** All answered questions, a text as one; `right` and `wrong` depend on the last answer. */
  all: readonly Entry[]
  right: readonly Entry[]
  wrong: readonly Entry[]
  bookmarks: readonly Entry[]
  ignored: readonly Entry[]
}

/** Summarises the learner's answers and marks. Ignored questions appear only in `ignored`. */
export function summarise(
  statistics: readonly CardUserStatistic[],
  marks: readonly MyCardData[],
): Summary {
  const sum = (field: 'answerNum' | 'correctNum' | 'incorrectNum') =>
    statistics.reduce((total, statistic) => total + statistic[field], 0)
  const marked = (field: 'cardBookmarks' | 'cardIgnores') =>
    entries(marks.flatMap(mark => (mark.database > 0 ? [[mark.database, mark[field]]] : [])))
  const answered = (field: 'correctIds' | 'incorrectIds') =>
    without(
      ignored,
      entries(statistics.flatMap(one => [...one[field]].map(([code, ids]) => [Number(code), ids]))),
    )
  const ignored = marked('cardIgnores')
  const right = answered('correctIds')
  const wrong = answered('incorrectIds')
  return {
    answers: sum('answerNum'),
    corrects: sum('correctNum'),
    incorrects: sum('incorrectNum'),
    all: [...right, ...without(right, wrong)],
    right,
    wrong,
    bookmarks: marked('cardBookmarks'),
    ignored,
  }
}

const keyOf = (entry: Entry) => entry.join()

/** Removes duplicates, since a question can belong to several topics. */
const entries = (groups: readonly (readonly [number, readonly Id[]])[]): Entry[] => [
  ...new Map(
    groups
      .flatMap(([database, ids]) => ids.map((id): Entry => [database, id]))
      .map(entry => [keyOf(entry), entry]),
  ).values(),
]

function without(others: readonly Entry[], list: readonly Entry[]) {
  const left = new Set(others.map(keyOf))
  return list.filter(entry => !left.has(keyOf(entry)))
}

/** Picks random questions for a game. A `count` of 0 means all. */
export function pickCards(list: readonly Entry[], count: number, random?: Random): CardIds {
  const picked = count > 0 && list.length > count ? shuffled(list, random).slice(0, count) : list
  const ids = new Map<number, Id[]>()
  for (const [database, id] of picked) ids.set(database, [...(ids.get(database) ?? []), id])
  return ids
}

export const percentOf = (part: number, whole: number) =>
  whole > 0 ? Math.floor((part * 100) / whole) : 0
