import { groupBy } from '../../../shared/basics/group'
import { type Bucket, cardIdsIn, mostInPractice } from '../../../shared/learning/buckets'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import {
  type Answer,
  changesAfter,
  type GameChanges,
  type GameLog,
  type Learner,
} from '../../../shared/learning/game-log'
import { isAdmin } from '../../../shared/people/users'
import {
  type Card,
  GivenAnswer,
  KeptText,
  type MyCardData,
  type Topic,
} from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { currentUser, displayName } from '../../core/session'
import { settings } from '../../core/settings'
import { among } from '../../storage/store'
import { addProgress, cardParentIds, loadCardLists, loadTopics } from '../content/topics'
import type { CardList } from '../learner/boxes'
import { type LearnerData, learner } from '../learner/learner'
import { ownCardsAmong } from '../learner/own-tables'
import { tellPractised } from '../people/activities'

/** The learner's data before a practice, and the changes made by it. */
export interface Recorded {
  before: Learner
  changes: GameChanges
}

/** What the learner practises next, and what is stored while they do and afterwards. */
export const practice = {
  loadBoxes: async (topic: Topic) => learner().boxes.sort(await loadCardLists([topic])),

  /** The cards for a practice of one bucket: those answered longest ago, so that all are asked at some time. */
  async chooseFromBucket(bucket: Bucket, boxes: readonly MyCardData[]): Promise<Id[]> {
    const ids = await learner().progress.byLastAnswer(cardIdsIn(bucket, boxes))
    return ids.slice(0, mostInPractice)
  },

  /** The cards that the learner hasn't ignored or deleted since. */
  async stillAsked(cards: readonly Card[]): Promise<Card[]> {
    const { boxes, owner } = learner()
    const own = cards.filter(({ database }) => database === SourceCode.own).map(({ id }) => id!)
    const [marks, left] = await Promise.all([
      boxes.allMarks(),
      ownCardsAmong(owner.databases.learner, own),
    ])
    const ignored = new Set(marks.flatMap(({ cardIgnores }) => cardIgnores))
    return cards.filter(
      ({ database, id }) => !ignored.has(id!) && (database !== SourceCode.own || left.has(id!)),
    )
  },

  /** Computes and saves everything that changes after a practice. */
  async record(log: GameLog): Promise<Recorded> {
    const data = learner()
    const content = await loadContent(log)
    const isHere = await data.hasProgressOf([
      ...log.answers.map(({ cardId }) => cardId),
      ...content.lists.flatMap(({ cardIds }) => cardIds),
    ])
    // So that no progress arrives in between and is replaced.
    const recorded = await data.owner.mutex.runExclusive(async () => {
      // The stored answers wait until the learner is back.
      data.owner.signal.throwIfAborted()
      if (log.userId !== data.owner.userId) throw new Error('The learner has logged out')
      const before = await practice.loadLearner(data, log, content, isHere)
      // A log-out in another window saves an open game, which may still go on here.
      const saved = await practice.savedTimes(log.id)
      const unsaved = log.answers.filter(
        ({ cardId, time }) =>
          !saved.includes(time) && !before.progress.get(cardId)?.answerTimes.includes(time),
      )
      const after = changesAfter(unsaved.length ? { ...log, answers: unsaved } : log, before)
      // Administrators gain no experience from reviews.
      const isUnpaid = log.topicId === undefined && isAdmin(currentUser())
      const changes = isUnpaid ? { ...after, points: 0 } : after
      const times = new Set([...saved, ...unsaved.map(({ time }) => time)])
      await practice.save(data, changes, unsaved.length ? [...times] : undefined)
      return { before, changes }
    })
    if (hasExamScore(log.appId)) {
      // Other editions are loaded without it.
      void import('./exam').then(part => part.storeExamScore()).catch(console.warn)
    }
    return recorded
  },

  /** `isHere` tells whether the device has all progress with the topics' cards. */
  async loadLearner(
    { boxes, progress }: LearnerData,
    { answers }: GameLog,
    { topics, lists: known }: GameContent,
    isHere: boolean,
  ): Promise<Learner> {
    const lists = withAnswered(known, answers)
    const isKnown = (id: Id) => isHere && known.some(({ parentId }) => parentId === id)
    const [sorted, answered, learnt] = await Promise.all([
      boxes.sort(lists),
      progress.ofCards(answers.map(({ cardId }) => cardId)),
      progress.learnt(lists.flatMap(({ cardIds }) => cardIds)),
      addProgress(topics),
    ])
    return {
      userName: displayName(),
      settings: settings(),
      progress: answered,
      learnt,
      topics: topics.map(topic => ({ topic, parentIds: cardParentIds(topic).filter(isKnown) })),
      boxes: sorted,
    }
  },

  /** The times of the answers that were saved of this game, if it was one of the last. */
  async savedTimes(gameId: string): Promise<readonly number[]> {
    const [, ...times] = (await savedGames(learner())).find(([id]) => id === gameId) ?? []
    return times.map(Number)
  },

  /**
   * Saves everything in one transaction, so that a crash never leaves half a practice. `times` are those of all answers
   * that are saved by then. Without them, all were saved before, and only lose their stored copies. Call while holding
   * `owner.mutex`.
   */
  async save(data: LearnerData, changes: GameChanges, times?: readonly number[]): Promise<void> {
    const { gameId } = changes
    const { databases, signal } = data.owner
    const database = databases.learner
    const { boxes, histories, kept, profiles, progress, statistics, topics } = data
    const unkept = database.store(GivenAnswer).removing('gameId = ?', [gameId])
    if (!times) await database.write(unkept)
    else {
      const others = (await savedGames(data)).filter(([id]) => id !== gameId)
      const games = [[gameId, ...times], ...others].slice(0, mostSavedGames)
      const last = KeptText.create({
        id: kept.idOf('recorded game'),
        content: games.map(game => game.join(' ')).join('\n'),
      })
      const all = [
        await progress.receiving(changes.progress),
        await topics.receiving(changes.topics),
        histories.saving(changes.histories),
        await statistics.adding(changes.counted),
        kept.store.saving([last]),
        unkept,
        await profiles.gaining(changes.points),
      ]
      // What is computed for one learner must not wait under the account of another.
      signal.throwIfAborted()
      await database.write(...all)
    }
    boxes.keepReview(changes.boxes)
    await profiles.apply()
    for (const table of [progress, topics, histories, statistics, profiles]) table.send()
    tellPractised(changes.topics).catch(console.warn)
  },

  /**
   * Stores the answers of a running game from this position on, in case the app is closed. `stored` is the
   * number of answers that are stored so far: those that the learner took back are removed.
   */
  async keepAnswers(
    { id: gameId, topicId, topicIds, answers }: GameLog,
    from = answers.length - 1,
    stored = 0,
  ): Promise<void> {
    const { appId, databases, userId } = learner().owner
    const idOf = (index: number) => `${gameId} ${index + 1}`
    const rows = answers.slice(from).map((answer, index) => {
      const content = JSON.stringify({ topicId, topicIds, answer })
      const position = from + index + 1
      return GivenAnswer.create({
        id: idOf(from + index),
        gameId,
        userId,
        appId,
        position,
        content,
      })
    })
    const store = databases.learner.store(GivenAnswer)
    const gone = Array.from({ length: stored }, (_, index) => idOf(index)).slice(answers.length)
    await databases.learner.write(
      store.saving(rows),
      gone.length ? store.removing(among('id'), [gone]) : [],
    )
  },

  /** The games that were running when the app was closed. */
  async keptLogs(): Promise<GameLog[]> {
    const { appId, databases, userId } = learner().owner
    const rows = await databases.learner
      .store(GivenAnswer)
      .load('userId = ? AND appId = ? ORDER BY position', [userId, appId])
    return [...groupBy(rows, ({ gameId }) => gameId)].map(([id, given]) => {
      const contents = given.map(({ content }) => JSON.parse(content) as KeptAnswer)
      const { topicId, topicIds } = contents.at(-1)!
      return { id, userId, appId, topicId, topicIds, answers: contents.map(one => one.answer) }
    })
  },
}

/** Several windows may save the same games, such as all that a killed browser has left. */
const mostSavedGames = 10

/** The last games that were saved, each with its id and the times of its answers as they were given. */
const savedGames = async ({ kept }: LearnerData) =>
  (await kept.load('recorded game')).split('\n').map(game => game.split(' '))

/** The topics of a game and their cards. */
interface GameContent {
  readonly topics: readonly Topic[]
  readonly lists: readonly CardList[]
}

/** Not while holding `owner.mutex`, since the content may still be loading. */
export async function loadContent({ topicIds }: GameLog): Promise<GameContent> {
  const topics = await loadTopics(topicIds)
  return { topics, lists: await loadCardLists(topics) }
}

type KeptAnswer = Pick<GameLog, 'topicId' | 'topicIds'> & { readonly answer: Answer }

/** Adds the answered cards to the lists, in case their topic or list isn't on the device. */
function withAnswered(lists: readonly CardList[], answers: readonly Answer[]): CardList[] {
  const all = new Map(lists.map(list => [list.parentId, list]))
  for (const { cardId, database, parentId, isPart } of answers) {
    if (isPart) continue
    const list = all.get(parentId) ?? { parentId, database, cardIds: [] }
    if (!list.cardIds.includes(cardId)) {
      all.set(parentId, { ...list, cardIds: [...list.cardIds, cardId] })
    }
  }
  return [...all.values()]
}
