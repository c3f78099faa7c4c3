/*
 * Compares three tasks of the app's data layer with plain SQL for similar work: opening a topic,
 * saving a game, and loading what the start needs. Both databases first receive the same 50,000
 * progress records, so that neither side has the smaller table. Each comparison then alternates
 * between handing statements to `bare` and calling the app's own functions. The changes of the
 * game are computed once, outside the measured time, and both sides write them again in each run.
 */
import { Day } from '../shared/basics/day'
import { newUuid } from '../shared/basics/uuid'
import { changesAfter } from '../shared/learning/game-log'
import { newCardProgress } from '../shared/learning/review'
import {
  CardProgress,
  CardUserStatistic,
  Profile,
  TopicHistory,
  TopicProgress,
} from '../shared/records'
import { GameType, Skill, SourceCode } from '../shared/records/codes'
import type { Value } from '../shared/records/row'
import { appId } from '../src/core/edition'
import { userId } from '../src/core/session'
import { restoreUser } from '../src/data/account/account'
import { loadCards } from '../src/data/content/cards'
import { learner } from '../src/data/learner/learner'
import { loadContent, practice } from '../src/data/study/practice'
import { loadToday } from '../src/games/asking/today'
import { compare } from './bench'
import { makeCards } from './cards'
import { inserting, openTopic, parentId, topicId } from './topic'

export async function measure() {
  const { bare, cards, databases } = await openTopic()
  const cardIds = cards.map(({ id }) => id!)

  const today = Day.start(Date.now())
  const progress = makeCards(50_000).map((card, index) => {
    // They were answered in the course of a year.
    const lastUpdate = Day.add(today, -(index % 365)) - 1
    // The first 5,000 records belong to the cards of the opened topic, the other 45,000 to
    // generated cards, which make the table large. Subtracting 1 puts a time just before the start
    // of a day, so index 0 was answered yesterday.
    return CardProgress.copy(
      newCardProgress(index < 5000 ? cards[index]! : card, userId(), appId()),
      {
        boxNum: 1 + (index % 5),
        reviewDate: Day.add(today, index % 100),
        history: [0, 1, 1],
        answerTimes: [4, 3, 0].map(days => Day.add(lastUpdate, -days)),
        lastUpdate,
      },
    )
  })
  await databases.learner.store(CardProgress).save(progress)
  await bare({ write: [inserting(CardProgress, progress)] })

  const idsOfProgress = progress.slice(0, 5000).map(({ id }) => id!)
  // Passes all ids as one JSON parameter, so the statement stays the same for any number of them.
  const oneOf = (ids: string[]): [string, Value[]] => [
    'id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(ids)],
  ]
  const select = (table: string, [where, values]: [string, Value[]]): [string, Value[]] => [
    `SELECT * FROM ${table} WHERE ${where}`,
    values,
  ]
  const opening = await compare(
    () =>
      bare({
        read: [select('Card', oneOf(cardIds)), select('CardProgress', oneOf(idsOfProgress))],
      }),
    () => Promise.all([loadCards(2, cardIds), learner().progress.ofCards(cardIds)]),
  )

  const changes = await playedGame(cardIds)
  // Prepared before the comparison, so the baseline doesn't include turning records into rows.
  const rows = [
    inserting(CardProgress, changes.progress),
    inserting(TopicProgress, changes.topics),
    inserting(TopicHistory, changes.histories),
    inserting(CardUserStatistic, changes.counted),
    inserting(Profile, [learner().profiles.blank()], 'UserProfile'),
  ]
  const saving = await compare(
    () => bare({ write: rows }),
    () => practice.save(learner(), changes),
  )

  const ofUser: [string, Value[]] = ['userId = ?', [userId()]]
  const due = `SELECT reviewDate, count(*) FROM CardProgress
    WHERE userId = ? AND appId = ? AND reviewDate >= '1' AND reviewDate < ? GROUP BY reviewDate`
  // The start of tomorrow, which the query excludes, so reviews of today still count. As the dates
  // repeat after 100 days, about 500 of the 50,000 records are due today.
  const until = String(Day.add(today, 1))
  const atStart: [string, Value[]][] = [
    ['SELECT * FROM UserInfo LIMIT 1', []],
    select('UserSetting', ofUser),
    select('UserProfile', ofUser),
    [due, [userId(), appId(), until]],
  ]
  const starting = await compare(
    () => bare({ read: atStart }),
    async () => {
      await restoreUser()
      await loadToday()
    },
  )
  return { opening, saving, starting }
}

/** The changes after a game with 20 cards of the topic. */
async function playedGame(cardIds: readonly string[]) {
  // Every third answer is wrong, beginning with the first, which makes 7 wrong and 13 right.
  const log = {
    id: newUuid(),
    userId: userId(),
    appId: appId(),
    topicIds: [topicId],
    topicId,
    answers: cardIds.slice(0, 20).map((cardId, index) => ({
      cardId,
      database: SourceCode.content,
      topicId,
      parentId,
      right: index % 3 > 0,
      gameType: GameType.choice,
      skill: Skill.reading,
      points: 3,
      time: Date.now(),
    })),
  }
  const content = await loadContent(log)
  return changesAfter(log, await practice.loadLearner(learner(), log, content, true))
}
