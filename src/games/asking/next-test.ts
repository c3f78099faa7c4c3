import { Day } from '../../../shared/basics/day'
import { gamesPerDay } from '../../../shared/learning/review-plan'
import type { Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { settings } from '../../core/settings'
import { loadNewCardIds } from '../../data/content/cards'
import { loadCardLists, loadChildTopics } from '../../data/content/topics'
import { vocabularyRoot } from '../../data/content/vocabulary'
import { learner } from '../../data/learner/learner'
import { testStandings } from '../../data/study/open-questions'
import { isFull, joined, loadPlayable, type Next, nextInFolders, nextTopic } from './next-topic'
import { questionCount } from './options'
import type { Today } from './today'
import { type Found, testsIn } from './topics-inside'

/** The next step of an exam: a part of its tests or, between them, other new questions and words. */
export async function nextOfExam(
  packages: readonly Topic[],
  today?: Today,
): Promise<Next | undefined> {
  const test = await nextTest(packages, today)
  if (!today || today.isTimeForPassage || test?.isUrgent) return test
  const next = await nextInFolders(packages, today)
  const whole = next && isFull(next) ? next : joined(next, await nextWords(today))
  return whole ?? test
}

async function nextWords(today: Today): Promise<Next | undefined> {
  const words = vocabularyRoot()
  try {
    const next = await nextTopic(words, await loadChildTopics(words), today)
    return next && { ...next, folders: [words, ...next.folders] }
  } catch (error) {
    // They may not be downloaded yet.
    console.warn(error)
    return undefined
  }
}

/**
 * The next part of the exam's tests. What was begun is finished first. Then new parts follow, from the package with the
 * fewest finished parts and, within it, from the folder with the fewest. But while more questions are due than a day's
 * games ask, the part with the most of them is asked again, whole. When all parts are done, it is the one that lies back
 * furthest.
 */
export async function nextTest(
  packages: readonly Topic[],
  today?: Today,
): Promise<Next | undefined> {
  const tests = testsIn(packages)
  const standings = await testStandings(tests.flatMap(({ topic }) => (topic.progress ? topic : [])))
  const isNew = ({ topic }: Found) => !standings.get(topic)?.isBegun
  const answered = tests.filter(test => !isNew(test))
  const done = (folder: Topic) => answered.filter(({ folders }) => folders.includes(folder)).length
  const begun = answered.filter(({ topic }) => standings.get(topic)!.open.length)
  const timeOf = ({ topic }: Found) => topic.progress?.lastUpdate ?? 0
  const fresh = tests.filter(isNew).sort(({ folders: one }, { folders: other }) => {
    const position = one.findIndex((folder, at) => done(folder) !== done(other[at] ?? folder))
    return position < 0 ? 0 : done(one[position]!) - done(other[position]!)
  })
  const firstOpen = async (among: readonly Found[]): Promise<Next | undefined> => {
    for (const found of among) {
      const { folders, topic } = found
      const ids = standings.get(topic)?.open ?? (await loadNewCardIds([topic])).get(topic.id!)
      const next = { ...found, parent: folders.at(-1) ?? topic, isAlone: true }
      if (!ids) return next
      const cards = await loadPlayable(topic, ids)
      if (cards.length) return { ...next, cards }
    }
    return undefined
  }
  const half = await firstOpen(begun.sort((a, b) => timeOf(b) - timeOf(a)))
  if (half) return { ...half, isUrgent: true }
  const isBusy = (today?.due ?? 0) > gamesPerDay * questionCount(settings())
  return (isBusy && (await again(answered, true))) || (await firstOpen(fresh)) || again(tests)
}

/**
 * The test to ask again, whole: the one that lies back furthest. With `byReviews`, it is the one with the most due
 * questions, without those that were answered today or yesterday: of these, only wrong answers are due.
 */
async function again(tests: readonly Found[], byReviews = false): Promise<Next | undefined> {
  const { boxes, due, progress } = learner()
  const reviews = byReviews ? await due.questions(Day.add(Date.now(), 1)) : new Map<Id, number>()
  // These are never asked, so the times of their answers say nothing of the test.
  const ignored = await boxes.ignored()
  const all = await Promise.all(
    tests.map(async found => {
      const lists = await loadCardLists([found.topic])
      const ids = lists.flatMap(({ cardIds }) => cardIds.filter(id => !ignored.has(id)))
      const answered = [...(await progress.ofCards(ids)).values()]
      return {
        found,
        ids,
        count: ids.reduce((sum, id) => sum + (reviews.get(id) ?? 0), 0),
        // Single questions may have been reviewed since the whole test.
        time: Math.min(...answered.map(({ answerTimes }) => answerTimes.at(-1) ?? 0)),
      }
    }),
  )
  const inOrder = all
    .filter(({ count, time }) => !byReviews || (count && Day.between(time, Date.now()) > 1))
    .sort((one, other) => other.count - one.count || one.time - other.time)
  for (const { found, ids } of inOrder) {
    const { folders, topic } = found
    const isPlayable = (await loadPlayable(topic, ids)).length > 0
    // The test begins again with the game.
    if (isPlayable) return { ...found, parent: folders.at(-1) ?? topic, isAlone: true }
  }
  return undefined
}
