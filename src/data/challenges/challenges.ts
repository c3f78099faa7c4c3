import { groupBy } from '../../../shared/basics/group'
import { shuffled } from '../../../shared/basics/random'
import { newUuid } from '../../../shared/basics/uuid'
import { within } from '../../../shared/basics/within'
import { EditionConfig } from '../../../shared/editions/config'
import {
  type ChallengeRun,
  couplesOf,
  gameOf,
  isLeft,
  isPlayed,
  ownAnswers,
  proceed,
} from '../../../shared/learning/challenge-run'
import { answersOf, type Quiz, readGame } from '../../../shared/learning/challenges'
import { isAdmin } from '../../../shared/people/users'
import {
  ChallengeCoupleInfo,
  type ChallengeGame,
  KeptText,
  type Profile,
} from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { parseJson } from '../../../shared/records/json'
import { text } from '../../../shared/texts'
import { pageLength } from '../../../shared/wire/limits'
import { refusals } from '../../../shared/wire/refusals'
import { ownAppId, perEdition } from '../../core/edition'
import { fire } from '../../core/events'
import type { CardIds } from '../../core/places'
import { displayName, isLoggedIn, perSession, session, userId } from '../../core/session'
import { isGone, ui } from '../../core/ui'
import { network } from '../../device/network'
import { notifications } from '../../device/notifications'
import { gamesElsewhere } from '../../device/windows'
import { ask, CallFailure, call, isRefusedForGood } from '../../remote'
import { chosenPackage, packagesOf } from '../content/packages'
import { loadCardLists, loadRootTopics, loadTopics } from '../content/topics'
import { vocabularyId } from '../content/vocabulary'
import { learner } from '../learner/learner'
import { finishChallenge, notices } from '../people/notices'
import { meet } from '../people/people'
import { databases } from '../sync/databases'
import { Listing } from '../sync/listing'
import { LoadOnce } from '../sync/load-once'
import { Retry } from '../sync/retry'
import { followNewChallenge, followReply, remindOfChallenge } from './reminders'
import { renewSchedule } from './schedule'

const lists = [
  'getMyBeChallengeCoupleInfos',
  'getMyChallengeCoupleInfos',
  'getMyChallengeCompletes',
] as const

/** The learner's challenges, the latest first: to be played, waiting for others, and finished. */
export const challenges = perEdition(() => {
  const asked = { userId: userId(), appId: ownAppId() }
  return lists.map(
    method =>
      new Listing<ChallengeCoupleInfo, number>({
        idOf: ({ id }) => id,
        load: async (before = -1) => {
          const { result } = await ask(method, { ...asked, before })
          const items = result.map(named).sort((a, b) => (b.lastUpdate ?? 0) - (a.lastUpdate ?? 0))
          const next =
            items.length < pageLength ? undefined : (items.at(-1)?.lastUpdate ?? undefined)
          return { items, next }
        },
      }),
  )
}, ownAppId)

/** The service knows no name for a player whose account was deleted. */
const named = (couple: ChallengeCoupleInfo) =>
  ChallengeCoupleInfo.copy(couple, {
    hostName: couple.hostName || text('anonymous'),
    competitorName: couple.competitorName || text('anonymous'),
  })

/** Returns the number of challenges that the learner hasn't played yet. */
export async function waitingChallenges(): Promise<number> {
  const asked = { userId: userId(), appId: ownAppId() }
  return (await ask('getWaitingChallengesNumber', asked)).result
}

/** Reloads the lists that were opened before. */
export function refreshChallenges() {
  for (const list of challenges()) if (list.items.length || !list.hasMore) void list.reload()
}

const games = perSession(
  () => new LoadOnce((id: Id) => call('getChallengeGame', { id }, { loading: false })),
)

/** Returns nothing when the service doesn't know the game (yet). */
export async function loadGame(id: Id): Promise<ChallengeGame | undefined> {
  const known = games()
  const game = await known.get(id)
  if (!game) known.forget(id)
  return game
}

export async function loadCouple(id: string): Promise<ChallengeCoupleInfo | undefined> {
  const couple = await call('getChallengeCoupleInfo', { id }, { loading: false })
  return couple && named(couple)
}

const timeoutMs = 3000

/**
 * Returns the challenge as the service has it now, or as it is known here if there is no answer soon. With a signal, it
 * waits for the answer until that is aborted. Returns nothing, and says so, if it was rejected or deleted meanwhile.
 */
export async function renew(
  couple: ChallengeCoupleInfo,
  signal?: AbortSignal,
): Promise<ChallengeCoupleInfo | undefined> {
  if (!network.isOnline) return couple
  const id = couple.id!
  const asked = ask('getChallengeCoupleInfo', { id }).then(
    ({ result }) => result && named(result),
    () => couple,
  )
  const current = await (signal ? asked : within(timeoutMs, asked, couple))
  if (current || signal?.aborted) return current
  for (const list of challenges()) list.remove(id)
  ui.toast(text('challengeGone'))
  return undefined
}

/** Types of topics whose questions are short and checked at once. */
const suited: readonly number[] = [
  TopicType.tests,
  TopicType.cards,
  TopicType.vocabulary,
  TopicType.grammar,
]

/** Draws this number of random cards from all that are suitable for a challenge. */
export async function drawCards(count: number): Promise<CardIds> {
  const roots = await loadRootTopics()
  const packages = packagesOf(roots)
  const chosen = await chosenPackage(roots)
  const asked = packages.length
    ? chosen
      ? [chosen]
      : packages
    : roots.filter(({ type }) => suited.includes(type))
  const ids = asked.map(({ id }) => id!)
  if (EditionConfig.appMode === 'language') ids.push(vocabularyId)
  const topics = await loadTopics(ids)
  const all = (await loadCardLists(topics)).flatMap(({ cardIds, database }) =>
    cardIds.map(id => ({ id, database })),
  )
  // There are many more words than exam questions, so both are drawn alternately.
  const bySource = [...groupBy(shuffled(all), ({ database }) => database).values()]
  const alternating = bySource
    .flatMap(cards => cards.map((card, round) => ({ ...card, round })))
    .sort((a, b) => a.round - b.round)
  const drawn = groupBy(alternating.slice(0, count), ({ database }) => database)
  return new Map([...drawn].map(([database, cards]) => [database, cards.map(({ id }) => id)]))
}

/** Creates a new challenge. Its clock starts when the first question is shown. */
export const newRun = (
  opponents: readonly Profile[],
  quizzes: readonly Quiz[],
  timePerQuestion: number,
): ChallengeRun => ({
  id: newUuid(),
  userId: userId(),
  appId: ownAppId(),
  players: [
    [userId(), displayName()],
    ...opponents.map(({ userId, userName }) => [userId, userName || userId] as const),
  ],
  timePerQuestion,
  quizzes,
  rivals: {},
  turns: [],
  since: 0,
})

/**
 * Creates the learner's run of a challenge from somebody else. Returns nothing when its questions
 * can't be read.
 */
export function receivedRun(
  couple: ChallengeCoupleInfo,
  game: ChallengeGame,
): ChallengeRun | undefined {
  const { hostId = '', hostName = '', competitorId = '', competitorName = '' } = couple
  const { quizzes = [], answers } = readGame(game.dataJson) ?? {}
  if (!quizzes.length || !couple.id || !couple.gameId) return undefined
  const recorded = answersOf(couple, hostId)
  // For the result, which may be shown without a network.
  if (couple.opponentProfile) meet([couple.opponentProfile])
  return {
    id: newUuid(),
    userId: userId(),
    appId: ownAppId(),
    players: [
      [hostId, hostName],
      [competitorId, competitorName],
    ],
    timePerQuestion: game.timePerQuestion,
    quizzes,
    received: { coupleId: couple.id, gameId: couple.gameId },
    rivals: Object.fromEntries(recorded.size ? recorded : (answers ?? [])),
    turns: [],
    since: 0,
  }
}

/** Tells the service that the learner has started. It does no harm if this request is lost. */
export function beginReceived(run: ChallengeRun) {
  const [couple] = couplesOf({ ...run, since: Date.now() })
  const begun = ChallengeCoupleInfo.copy(couple!, { playerStates: new Map([[run.userId, 0]]) })
  void renewSchedule(Date.now())
  ask('updateChallengeInfo', { couple: begun }).catch(console.warn)
}

/** Throws when the service doesn't accept it. */
export async function rejectChallenge(couple: ChallengeCoupleInfo) {
  const { id = '', gameId, hostId = '' } = couple
  await call('deleteChallengeInfo', { id, gameId })
  for (const list of challenges()) list.remove(id)
  finishChallenge(id).catch(console.warn)
  followReply(hostId).catch(console.warn)
  renewReminder().catch(console.warn)
}

const kept = () => databases().learner.store(KeptText)
const keyOf = ({ id, userId }: ChallengeRun) => `challenge ${userId} ${id}`
const rowOf = (run: ChallengeRun) =>
  KeptText.create({ id: keyOf(run), content: JSON.stringify(run) })

export const keepRun = (run: ChallengeRun) => kept().save([rowOf(run)])
export const dropRun = (run: ChallengeRun) => kept().remove('id = ?', [keyOf(run)])
/** Another tab may still play it. */
const dropUnchanged = (run: ChallengeRun) =>
  kept().remove('id = ? AND content = ?', [keyOf(run), rowOf(run).content])

/**
 * The learner's running challenges, and those whose results haven't reached the service yet. Without those that another
 * window shows.
 */
export async function keptRuns(): Promise<ChallengeRun[]> {
  const rows = await kept().load("id LIKE 'challenge %'")
  // Asked afterwards, since the databases may have been with another window until now.
  const open = await gamesElsewhere()
  return rows
    .map(({ content }) => parseJson(content) as ChallengeRun | undefined)
    .filter(run => run !== undefined)
    .filter(run => run.userId === userId() && run.appId === ownAppId() && !open.has(run.id))
}

/** Stores the result of a challenge and the points gained by it until the service has them. */
export async function recordRun(run: ChallengeRun): Promise<void> {
  const { owner, profiles } = learner()
  const right = [...ownAnswers(run).values()].filter(answer => answer.right).length
  const done: ChallengeRun = { ...run, recorded: true }
  await owner.mutex.runExclusive(async () => {
    // Another tab may have finished this challenge, or even sent it.
    const [row] = await kept().load('id = ?', [keyOf(run)])
    if (!row || (parseJson(row.content) as ChallengeRun).recorded) return
    const gained = right && !isAdmin(session().user) ? await profiles.gaining(right) : []
    await owner.databases.learner.write(kept().saving([rowOf(done)]), gained)
  })
  if (run.received) renewReminder().catch(console.warn)
  await profiles.apply()
  profiles.send()
}

/** The received challenges whose results were sent. A list that was loaded at the same time may still have them. */
const answered = perSession(() => new Set<string>())

/**
 * Plans the reminder of a challenge that waits for the learner, and takes back that of one which they have played or
 * rejected.
 */
export async function renewReminder() {
  if (!notifications.areHere || !isLoggedIn()) return
  const { signal } = session()
  const [received] = challenges()
  const told = notices()
  const done = answered()
  await Promise.all([received!.reload(), told.reload()])
  const kept = (await keptRuns()).map(run => run.received?.coupleId)
  const begun = [...kept, ...done]
  const isUnknown = received!.failed || told.failed
  // Without a network, what was planned stays unless it may be about a challenge that was played here.
  if (signal.aborted || (isUnknown && !begun.some(id => id))) return
  const waiting = received!.items.filter(({ id }) => !begun.includes(id))
  await remindOfChallenge(told.items, waiting)
}

let sending: Promise<void> | undefined
const retry = perSession(() => new Retry(sendPlayed, session().signal))

/** Sends the results that were played offline. Never throws: what fails is sent later. */
export function sendPlayed(): Promise<void> {
  const again = retry()
  sending ??= sendAll()
    .then(
      () => again.startAnew(),
      error => {
        console.warn(error)
        again.planAfterFailure()
      },
    )
    .finally(() => {
      sending = undefined
    })
  return sending
}

/** New challenges that the service takes only later, since the learner has turned to many strangers. */
const heldBack = perSession(() => new Set<string>())
export const isHeldBack = ({ id }: ChallengeRun) => heldBack().has(id)

async function sendAll() {
  if (!isLoggedIn()) return
  const { signal } = session()
  const held = heldBack()
  const done = answered()
  let refusal: CallFailure | undefined
  let isAnyGone = false
  const now = Date.now()
  const kept = await keptRuns()
  // Whoever closed the app during a new challenge can go on within its time. After that, nobody hears of it.
  const left = kept.filter(run => isLeft(run, now))
  for (const run of left) await dropUnchanged(run)
  // One from somebody else may have run out of time, too; they wait for the result.
  const played = kept
    .filter(run => !left.includes(run))
    .map(run => proceed(run, now))
    .filter(isPlayed)
  const stored = new Map<number, readonly ChallengeCoupleInfo[]>()
  for (const run of played) {
    if (signal.aborted) return
    if (!run.recorded) await recordRun(run)
    try {
      const couples = await send(run)
      if (couples) stored.set(run.since, couples)
    } catch (error) {
      // After a log-out, the service refuses because another learner asks.
      if (signal.aborted) return
      if (!(error instanceof CallFailure) || error.problem !== 'refused') throw error
      // The others go on meanwhile.
      if (!isRefusedForGood(error)) {
        refusal = error
        if (error.code === refusals.tooManyAttempts && !held.has(run.id)) {
          held.add(run.id)
          ui.toast(text('challengeWaits'))
        }
        continue
      }
      console.warn('A challenge was refused:', error)
      // A new challenge is refused when nobody is left of those who were challenged.
      const gone = run.received ? 'challengeGone' : 'personGone'
      ui.toast(text(isGone(error) ? gone : 'errorOccurred'))
    }
    if (run.received) done.add(run.received.coupleId)
    await dropRun(run)
    isAnyGone = true
  }
  if (isAnyGone) {
    refreshChallenges()
    fire('ChallengesSentEvent', stored)
  }
  if (refusal) throw refusal
}

/** Returns a new challenge as the service has stored it. */
async function send(run: ChallengeRun): Promise<readonly ChallengeCoupleInfo[] | undefined> {
  const asking = { request: run.id }
  const [[hostId = ''] = []] = run.players
  if (run.received) {
    const [couple] = couplesOf(run)
    await ask('updateChallengeInfo', { couple: couple! }, asking)
    followReply(hostId).catch(console.warn)
    finishChallenge(run.received.coupleId).catch(console.warn)
    return undefined
  }
  const game = gameOf(run)
  const { result } = await ask('updateChallenge', { userId: run.userId, game }, asking)
  if (result.length) followNewChallenge(game, hostId).catch(console.warn)
  return result.map(named)
}
