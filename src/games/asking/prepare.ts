import { type Random, shuffled } from '../../../shared/basics/random'
import { isListeningEdition } from '../../../shared/editions/config'
import { boxNumOf } from '../../../shared/learning/cards'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import { asksWrongFirst } from '../../../shared/learning/settings'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import { kindOfType, ownerOf, type Question } from '../../../shared/questions/kinds/kinds'
import { differentPairs, matchingQuestion } from '../../../shared/questions/kinds/matching'
import { isJudged } from '../../../shared/questions/parts/playable'
import { isComplete } from '../../../shared/questions/parts/sides'
import type { Card, UserSetting } from '../../../shared/records'
import { GameType, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { appId } from '../../core/edition'
import type { CardIds, GameOptions } from '../../core/places'
import { loadGameCards } from '../../data/content/cards'
import { loadBegunTexts, loadDoneTasks } from '../../data/study/done-tasks'
import { testStandings } from '../../data/study/open-questions'
import { type Asking, askCards } from './ask'
import { findLenders } from './lenders'
import { playedTypes } from './mix'
import { isTest, questionsOf } from './options'
import { playableNow } from './playable'
import { orderForGame } from './select'

/** Loads this many times more cards than questions, so that there are enough to choose from in each box. */
const choiceOfCards = 3

/** Loads the cards of a game and makes its questions. Returns none when there is nothing to ask. */
export async function prepareGame(
  game: GameOptions,
  settings: UserSetting,
  random?: Random,
): Promise<Question[]> {
  const count = questionsOf(game.topics, settings)
  if (game.mode === 'study') return prepareStudy(game, count, settings, random)
  const loaded = await loadGameCards(game, count * choiceOfCards)
  const usable = await playableNow(loaded)
  const isExamTest = isTest(game)
  const ordered = isExamTest
    ? await stillOpen(
        game,
        usable.toSorted((a, b) => (a.orderIndex ?? 0) - (b.orderIndex ?? 0)),
      )
    : orderForGame(shuffled(usable, random), asksWrongFirst(settings), random)
  const isList = isChosenList(game)
  const cards = withTasks(await tasksInOrder(ordered), isList)
  const asking = {
    gameTypes: isExamTest ? [GameType.choice] : playedTypes(settings),
    percent: learntOf(game),
    isMixed: isMixed(game, cards),
    listening: isListeningEdition() ? { isOn: settings.gameWithSound === 1 } : undefined,
    typesAnswers: game.topic?.type === TopicType.tests,
    random,
  }
  // Chosen cards are all asked, even if they are a few more than usual.
  const wanted = game.cards || isList ? (game.most ?? cards.length) : count
  // After a change of settings, the cards come from the topics, and may be among the others.
  const spare = game.spare?.filter(({ id }) => !cards.some(card => card.id === id))
  const questions = await ask(cards, wanted, asking, spare?.length)
  const missing = wanted - questions.length
  if (!spare?.length || missing <= 0) return questions
  return [...questions, ...(await ask(spare, missing, asking, 0))]
}

/** A test goes on where the learner left it. When all its questions were answered, it asks them all again. */
async function stillOpen({ cards: chosen, topics = [] }: GameOptions, cards: readonly Card[]) {
  const [test, ...others] = topics
  if (chosen || !test || others.length) return cards
  const { open } = (await testStandings([test])).get(test)!
  const left = cards.filter(({ id }) => open.includes(id!))
  return left.length ? left : cards
}

/**
 * Whether these are the cards of a review or of a list in the statistics, or the same ones again. The learner may also
 * go on with a topic from there, which is a practice like any other.
 */
const isChosenList = ({ cards, cardIds, source, topics = [] }: GameOptions) =>
  (source === 'CALENDAR' || source === 'STATISTICS') &&
  (cards !== undefined || (cardIds !== undefined && !topics.length))

/** Whether the cards come from different topics: chosen ones, or reviews that new questions take along. */
const isMixed = ({ cardIds, topics = [] }: GameOptions, cards: readonly Card[]) =>
  topics.length
    ? cards.some(({ topicId }) => !topics.some(({ id }) => id === topicId))
    : cardIds !== undefined || cards.some(({ topicId }) => topicId !== cards[0]!.topicId)

/** Cards that weren't studied yet come first, then those that were studied longest ago. */
async function prepareStudy(
  game: GameOptions,
  count: number,
  settings: UserSetting,
  random?: Random,
): Promise<Question[]> {
  const { cardIds, studied = [] } = game
  const positions = new Map(studied.map((id, index) => [id, index + 1]))
  const positionOf = (id: Id) => positions.get(id) ?? 0
  const next = (ids: readonly Id[]) =>
    ids.toSorted((a, b) => positionOf(a) - positionOf(b)).slice(0, count * choiceOfCards)
  const nextIds = cardIds && new Map([...cardIds].map(([code, ids]) => [code, next(ids)]))
  const limit = count * choiceOfCards + positions.size
  const loaded = await loadGameCards({ ...game, cardIds: nextIds }, limit)
  const cards = orderForGame(loaded.filter(isComplete), asksWrongFirst(settings), random)
  return cards
    .sort((a, b) => positionOf(a.id!) - positionOf(b.id!))
    .slice(0, count)
    .map(studyQuestion)
}

/**
 * Passages and tasks take long, so a practice of topics asks only one: the one answered least often. A
 * list of chosen cards asks them last, and editions with an exam score ask them in order.
 */
function withTasks(cards: readonly Card[], isList: boolean): readonly Card[] {
  if (hasExamScore(appId())) return cards
  const tasks = cards.filter(ownerOf)
  if (isList) return [...cards.filter(card => !ownerOf(card)), ...tasks]
  const results = ({ progress }: Card) => progress?.history.length ?? 0
  const [task] = tasks.sort((a, b) => results(a) - results(b) || boxNumOf(a) - boxNumOf(b))
  return task ? [task] : cards
}

/**
 * Speaking and writing tasks have no results, so the stored list of finished tasks determines the order. One that was
 * left half written comes first, since its text would seem to be lost.
 */
async function tasksInOrder(cards: readonly Card[]) {
  if (cards.every(isJudged)) return cards
  const [done, begun] = await Promise.all([loadDoneTasks(), loadBegunTexts()])
  const turnOf = ({ id }: Card) => (begun.has(id!) && !done.includes(id!) ? -2 : done.indexOf(id!))
  return cards.toSorted((a, b) => turnOf(a) - turnOf(b))
}

/** The card as a question for the preview. */
export async function prepareCard(card: Card): Promise<Question | undefined> {
  const [question] = await ask([card], 1, { gameTypes: [], percent: 0, isMixed: true })
  return question
}

/** Makes a single question of the cards, for a shared link. */
export async function prepareShared(
  cardIds: CardIds,
  gameType: number,
): Promise<Question | undefined> {
  const cards = await loadGameCards({ mode: 'practice', source: 'SELECTED_CARDS', cardIds }, 0)
  const [card, ...waiting] = cards
  if (!card) return undefined
  if (gameType === GameType.matching || gameType === GameType.memory) {
    const pairs = differentPairs(cards)
    return pairs.length > 1 ? matchingQuestion(pairs, gameType) : prepareCard(card)
  }
  const kind = kindOfType(gameType)
  if (!kind) return undefined
  const deck = { cards, waiting, percent: 0, isMixed: true, lenders: await findLenders(cards) }
  return (kind.make(card, deck) as Question | undefined) ?? prepareCard(card)
}

async function ask(
  cards: readonly Card[],
  count: number,
  asking: Omit<Asking, 'lenders'>,
  spare?: number,
) {
  const isExam = hasExamScore(appId())
  return askCards(cards, count, { ...asking, isExam, lenders: await findLenders(cards) }, spare)
}

/** The average progress in the played topics. */
function learntOf({ topic, topics = topic ? [topic] : [] }: GameOptions) {
  const sum = topics.reduce((total, { progress }) => total + (progress?.progress ?? 0), 0)
  return topics.length ? sum / topics.length : 0
}
