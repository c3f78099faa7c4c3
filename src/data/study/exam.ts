import { laterThan } from '../../../shared/basics/merge'
import { hasExamScore, scoreAfter, type TestAnswers } from '../../../shared/learning/exam-scores'
import { ScoreData, type Topic } from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { ownAppId } from '../../core/edition'
import { among } from '../../storage/store'
import { firstContent } from '../content/first'
import { packedTests } from '../content/packed'
import { cardParentIds, loadCardLists, loadRootTopics, loadTopics } from '../content/topics'
import { learner } from '../learner/learner'
import { databases } from '../sync/databases'

// The exam score follows from the first answer to each question of the tests.

interface TakenTest extends TestAnswers {
  readonly topic: Topic
  /** The number of questions, and how many of them the learner has answered. */
  readonly questions: number
  readonly answered: number
}

/** The tests of the exam, or nothing as long as their questions or the answers aren't on this device. */
async function loadTests(): Promise<TakenTest[] | undefined> {
  const { owner, progress } = learner()
  if (firstContent.isUsed() || (owner.hasAccount && !(await progress.isKnown()))) return undefined
  const topics = await packedTests()
  if (!topics.length) return undefined
  const lists = await loadCardLists(topics)
  const questions = await loadQuestions(lists.flatMap(({ cardIds }) => cardIds))
  const answers = await progress.firstAnswers([...questions.values()].flatMap(({ ids }) => ids))
  const listOf = new Map(lists.map(({ parentId, cardIds }) => [parentId, cardIds]))
  return topics.map(topic => {
    const own = cardParentIds(topic).flatMap(id => listOf.get(id) ?? [])
    const asked = own.flatMap(id => questions.get(id) ?? [])
    const ids = asked.flatMap(question => question.ids)
    const given = ids.flatMap(id => answers.get(id) ?? [])
    return {
      topic,
      folderId: topic.parentId!,
      isListening: asked.some(({ isHeard }) => isHeard),
      questions: ids.length,
      answered: given.length,
      right: given.filter(Boolean).length,
    }
  })
}

/** The questions on these cards: a card itself, or those of a passage. */
async function loadQuestions(cardIds: readonly Id[]) {
  const rows = await databases().content.query(
    `SELECT card.id AS cardId, coalesce(part.id, card.id) AS id, card.frontSound <> '' AS isHeard
     FROM Card AS card LEFT JOIN Card AS part ON part.parentId = card.id WHERE ${among('card.id')}`,
    [cardIds],
  )
  const questions = new Map<Id, { ids: Id[]; isHeard: boolean }>()
  for (const { cardId, id, isHeard } of rows) {
    const known = questions.get(String(cardId)) ?? { ids: [], isHeard: Boolean(isHeard) }
    known.ids.push(String(id))
    questions.set(String(cardId), known)
  }
  return questions
}

/** The learner's exam score. */
export async function examScore(tests?: readonly TakenTest[]): Promise<ScoreData> {
  const [stored, known] = await Promise.all([learner().scores.stored(), tests ?? loadTests()])
  return known ? withScore(stored, known) : stored
}

function withScore(stored: ScoreData, tests: readonly TakenTest[]) {
  const isBegun = tests.some(({ answered }) => answered)
  const lastUpdate = isBegun ? Math.max(stored.lastUpdate, 1) : stored.lastUpdate
  return ScoreData.copy(stored, { ...scoreAfter(tests, ownAppId()), lastUpdate })
}

/** The names of the exam's parts of which the learner has answered nothing. They add nothing to the score yet. */
export async function partsNotTaken(known?: readonly TakenTest[]): Promise<string[]> {
  const tests = known ?? (await loadTests()) ?? []
  const begun = new Set(tests.flatMap(({ answered, folderId }) => (answered ? folderId : [])))
  const open = new Set(tests.flatMap(({ folderId }) => (begun.has(folderId) ? [] : folderId)))
  return (await loadTopics([...open])).map(({ name }) => name)
}

export interface TestScore {
  readonly name: string
  readonly right: number
  readonly total: number
}

/**
 * The exam score, with the tests in the folder of tests or, if there is none, those that the learner has begun. Nothing
 * in editions without an exam score.
 */
export async function examScores() {
  if (!hasExamScore(ownAppId())) return undefined
  const [tests = [], roots] = await Promise.all([loadTests(), loadRootTopics()])
  const folder = roots.find(({ type }) => type === TopicType.tests)
  const isShown = ({ answered, topic }: TakenTest) =>
    folder ? topic.parentId === folder.id : answered > 0
  const scores = tests
    .filter(isShown)
    .map(
      ({ questions, right, topic }): TestScore => ({ name: topic.name, right, total: questions }),
    )
  return {
    score: await examScore(tests.length ? tests : undefined),
    notTaken: await partsNotTaken(tests),
    tests: scores.sort((a, b) => a.name.localeCompare(b.name)),
  }
}

export type ExamScores = NonNullable<Awaited<ReturnType<typeof examScores>>>

/** Stores the score for friends, if it has changed. */
export async function storeExamScore(): Promise<void> {
  const { owner, scores } = learner()
  const tests = hasExamScore(owner.appId) ? await loadTests() : undefined
  // The answers may be those of the next learner on this device.
  owner.signal.throwIfAborted()
  if (!tests?.some(({ answered }) => answered)) return
  const before = await scores.stored()
  const now = withScore(before, tests)
  const isStored = (['listeningCorrect', 'readingCorrect', 'score'] as const).every(
    field => before[field] === now[field],
  )
  if (isStored && before.lastUpdate > 0) return
  await scores.save(ScoreData.copy(now, { lastUpdate: laterThan(before.lastUpdate) }))
}
