import {
  answersOf,
  type ChallengeAnswers,
  type ChallengeQuestions,
  finishCouple,
  mostOpponents,
  mostQuestions,
  PlayerState,
  readGame,
  writeAnswers,
  writeGame,
} from '../../shared/learning/challenges'
import type { NoticeName } from '../../shared/people/notices'
import { judgeAnswers } from '../../shared/questions/quizzes'
import { ChallengeCoupleInfo, ChallengeGame } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { pageLength } from '../../shared/wire/limits'
import type { ArgumentsOf } from '../../shared/wire/methods'
import { Refused } from '../basics/refused'
import { type Account, type Caller, learners } from '../callers/caller'
import { limitStrangers, notify } from '../data/notices'
import { noteFiles } from '../store/file-places'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

/** A challenge waits so long for its answer. */
const durationMs = 48 * 3_600_000
const none: ChallengeAnswers = new Map()
/** New challenges in a quarter of an hour, of one account. */
const mostMade = 50
/** Far more than the questions that an app sends. */
const longest = 200_000
/** In characters. */
const longestName = 200
/** Random learners among whom those with a similar experience are proposed. */
const candidates = 100
const proposed = 20

/**
 * A row of `ChallengePair`: the maker of a challenge and one opponent. `answers` holds those of both players,
 * `state` is the opponent's.
 */
interface CoupleRow {
  id: string
  gameId: Id
  appId: Id
  hostId: string
  competitorId: string
  answers: string
  state: number
  endsAt: number
  lastUpdate: number
}

const isAsked = `state = ${PlayerState.playing} AND endsAt > ?`

/** Challenges between learners. Each player's answers are taken from that player alone, and once. */
export const challenges = defineMethods({
  /** Takes a new challenge, which its maker has played. */
  updateChallenge: {
    way: 'add',
    callers: learners,
    storesMore: true,
    async add(caller, { userId, game }, context) {
      const { rateLimits, people, store } = context
      const sender = caller.signedIn(userId)
      const own = sender.id
      const { answers: sent, quizzes } = questionsOf(game)
      const named = [...game.playerNames.keys()].filter(id => id !== own)
      if (named.length > mostOpponents) {
        throw new Refused('impossible', 'A challenge has only so many opponents')
      }
      // Somebody may have left since the device has seen them.
      const opponents = await people.thoseOf(named)
      if (!opponents.length) throw new Refused('impossible', 'A challenge needs some opponents')
      await rateLimits.count(`challenges of ${own}`, mostMade)
      await limitStrangers(context, own, opponents)
      // Each opponent gets a copy of the answers, so only answers to these questions are kept.
      const answers = judgeAnswers(quizzes, sent)
      const id = await store.newId()
      const { appId, timePerQuestion } = game
      const name = game.name.slice(0, longestName)
      const dataJson = writeGame({ answers, quizzes })
      await store.put('Challenge', {
        id,
        appId,
        name,
        timePerQuestion,
        createUserId: own,
        numberQuestion: quizzes.length,
        dataJson,
        createdTime: Date.now(),
      })
      await noteFiles(store, 'Challenge', [[id, dataJson]])
      const ids: string[] = []
      const coupleIdOf = (competitorId: string) => [id, own, competitorId].join('_')
      const time = Date.now()
      for (const [index, competitorId] of opponents.entries()) {
        const row = {
          id: coupleIdOf(competitorId),
          gameId: id,
          appId: appId!,
          hostId: own,
          competitorId,
          answers: writeAnswers(new Map([[own, answers]])),
          state: PlayerState.playing,
          endsAt: time + durationMs,
          // Pages are cut by time.
          lastUpdate: time + index,
        }
        await store.put('ChallengePair', row)
        ids.push(row.id)
      }
      const delivery = { sender, receivers: opponents, appId, time }
      await notify(context, delivery, opponent =>
        contentOf('challenge', coupleIdOf(opponent), opponent),
      )
      return ids
    },
    async show(caller, { game }, ids, context) {
      const [isOne, values] = among('id', ids)
      const sql = `SELECT * FROM ChallengePair WHERE ${isOne} ORDER BY lastUpdate`
      return couplesOf(await context.store.all<CoupleRow>(sql, values), caller, game.appId, context)
    },
  },

  /** Saves that the opponent has begun, played or given up. A challenge that has ended doesn't change. */
  updateChallengeInfo: {
    way: 'write',
    callers: learners,
    storesMore: true,
    async run(caller, { couple }, context) {
      const { store } = context
      const sender = caller.signedIn()
      const own = sender.id
      const row = await findCouple(store, couple.id)
      if (!row) throw new Refused('impossible', 'There is no such challenge')
      if (row.competitorId !== own) {
        throw new Refused('notAllowed', 'Only who was challenged answers')
      }
      const state = couple.playerStates.get(own) ?? PlayerState.playing
      if (row.state !== PlayerState.playing || state === PlayerState.playing) return
      const { dataJson } = (await findGame(store, row.gameId))!
      const { quizzes = [], answers: host = none } = readGame(dataJson ?? '') ?? {}
      const isPlayed = state === PlayerState.done
      const players = new Map<string, ChallengeAnswers>([
        [row.hostId, host],
        [own, isPlayed ? judgeAnswers(quizzes, answersOf(couple, own)) : none],
      ])
      // Another device of the opponent may answer at the same moment.
      const sql = `UPDATE ChallengePair SET answers = ?, state = ?, lastUpdate = ?
        WHERE id = ? AND state = ${PlayerState.playing}`
      const ended = isPlayed ? PlayerState.done : PlayerState.surrendered
      const isFirst = await store.run(sql, writeAnswers(players), ended, Date.now(), row.id)
      if (isFirst) await tellHost(context, sender, row, 'played')
    },
  },

  /** Declines a challenge. */
  deleteChallengeInfo: {
    way: 'write',
    callers: learners,
    storesMore: false,
    async run(caller, { id }, context) {
      const { store } = context
      const sender = caller.signedIn()
      const row = await findCouple(store, id)
      const sql = `DELETE FROM ChallengePair
        WHERE id = ? AND competitorId = ? AND state = ${PlayerState.playing}`
      const isGone = await store.run(sql, id, sender.id)
      if (row && isGone) await tellHost(context, sender, row, 'rejected')
    },
  },

  findRandomOpponent: {
    way: 'read',
    callers: learners,
    async run(caller, { userId, experience, appId }, { people }) {
      const ids = await people.someIds(candidates, caller.signedIn(userId).id)
      const distance = (other: { experience: number }) => Math.abs(other.experience - experience)
      const found = await people.profilesOf(ids, appId, caller)
      return found.sort((a, b) => distance(a) - distance(b)).slice(0, proposed)
    },
  },

  /** Only its players see the questions. */
  getChallengeGame: {
    way: 'read',
    callers: learners,
    async run(caller, { id }, { people, store }) {
      const own = caller.signedIn().id
      const game = await findGame(store, id)
      const rows = await store.all<CoupleRow>('SELECT * FROM ChallengePair WHERE gameId = ?', id)
      const players = rows.flatMap(({ hostId, competitorId }) => [hostId, competitorId])
      if (!game || !players.includes(own)) return undefined
      const profiles = await people.profilesOf(players, game.appId, caller)
      return ChallengeGame.create({
        ...game,
        playerNames: new Map(profiles.map(({ userId, userName }) => [userId, userName])),
      })
    },
  },
})

/** A learner's challenges with the opponents' results. */
export const couples = defineMethods({
  getChallengeCoupleInfo: {
    way: 'read',
    callers: learners,
    async run(caller, { id }, context) {
      const own = caller.signedIn().id
      const row = await findCouple(context.store, id)
      if (!row || ![row.hostId, row.competitorId].includes(own)) return undefined
      return (await couplesOf([row], caller, row.appId, context))[0]
    },
  },
  getWaitingChallengesNumber: {
    way: 'read',
    callers: learners,
    async run(caller, { userId, appId }, { store }) {
      const sql = `SELECT count(*) AS count FROM ChallengePair
        WHERE competitorId = ? AND appId = ? AND ${isAsked}`
      const own = caller.signedIn(userId).id
      return (await store.first<{ count: number }>(sql, own, appId, Date.now()))!.count
    },
  },
  getMyBeChallengeCoupleInfos: {
    way: 'read',
    callers: learners,
    run: pageWhere(`competitorId = ? AND ${isAsked}`, own => [own]),
  },
  getMyChallengeCoupleInfos: {
    way: 'read',
    callers: learners,
    run: pageWhere(`hostId = ? AND ${isAsked}`, own => [own]),
  },
  getMyChallengeCompletes: {
    way: 'read',
    callers: learners,
    run: pageWhere(`(hostId = ? OR competitorId = ?) AND NOT (${isAsked})`, own => [own, own]),
  },
})

/** The latest of the learner's couples that fit a condition, from a time back. */
function pageWhere(condition: string, valuesFor: (own: string) => readonly string[]) {
  return async (
    caller: Caller,
    { userId, before, appId }: ArgumentsOf<'getMyChallengeCompletes'>,
    context: ServiceContext,
  ) => {
    const own = caller.signedIn(userId).id
    const isListed = `appId = ? AND lastUpdate < ? AND ${condition}`
    const latest = before > 0 ? before : Number.MAX_SAFE_INTEGER
    const values = [appId, latest, ...valuesFor(own), Date.now()]
    // Those with the same time as the last one belong to the page too, since the next one begins before it.
    const sql = `SELECT * FROM ChallengePair WHERE ${isListed} AND lastUpdate >= (
        SELECT min(lastUpdate) FROM (
          SELECT lastUpdate FROM ChallengePair WHERE ${isListed}
          ORDER BY lastUpdate DESC LIMIT ${pageLength}
        ) AS page
      ) ORDER BY lastUpdate DESC, id`
    const found = await context.store.all<CoupleRow>(sql, ...values, ...values)
    return couplesOf(found, caller, appId, context)
  }
}

/** The couples as the caller sees them, with the other player's profile. */
async function couplesOf(
  rows: readonly CoupleRow[],
  caller: Caller,
  appId: Id | undefined,
  { people }: ServiceContext,
) {
  const own = caller.account?.id
  const ids = rows.flatMap(({ hostId, competitorId }) => [hostId, competitorId])
  const profiles = ids.length ? await people.profilesOf(ids, appId, caller) : []
  const byId = new Map(profiles.map(profile => [profile.userId, profile]))
  return rows.map(row => {
    const { answers: hostsAnswers, competitorId, gameId, hostId, id, lastUpdate } = row
    const couple = ChallengeCoupleInfo.create({
      id,
      gameId,
      hostId,
      competitorId,
      hostsAnswers,
      lastUpdate,
      hostName: byId.get(hostId)?.userName,
      competitorName: byId.get(competitorId)?.userName,
      opponentProfile: byId.get(own === hostId ? competitorId : hostId),
    })
    const isLate = row.state === PlayerState.playing && row.endsAt <= Date.now()
    const state = isLate ? PlayerState.outOfTime : row.state
    return finishCouple(couple, state, answersOf(couple, competitorId))
  })
}

/** The app finds the challenge by its id. */
const contentOf = (event: NoticeName, gameId: string, target: string) => ({
  event,
  objectId: gameId,
  details: { target, gameId },
})

/** Tells who made a challenge what became of it. */
const tellHost = (
  context: ServiceContext,
  sender: Account,
  { appId, hostId, id }: CoupleRow,
  event: NoticeName,
) =>
  notify(context, { sender, receivers: [hostId], appId, time: Date.now() }, () =>
    contentOf(event, id, hostId),
  )

const findGame = (store: Store, id?: Id) =>
  store.first<Partial<ChallengeGame>>('SELECT * FROM Challenge WHERE id = ?', id)

const findCouple = (store: Store, id = '') =>
  store.first<CoupleRow>('SELECT * FROM ChallengePair WHERE id = ?', id)

/** What a new challenge asks, and what its maker says to have answered. */
function questionsOf({ dataJson }: ChallengeGame): ChallengeQuestions {
  const data = dataJson.length > longest ? undefined : readGame(dataJson)
  if (!data?.quizzes.length || data.quizzes.length > mostQuestions) {
    throw new Refused('impossible', 'These are no questions for a challenge')
  }
  return data
}
