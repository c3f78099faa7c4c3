/*
 * Checks what becomes of kept challenge runs when the service accepts them, refuses them or can't
 * be reached, and of the reminders and results shown to the learner. `ask` is replaced, so each
 * test decides the replies, while the runs are kept in databases in memory. The usual path is
 * `keepRun`, then `sendPlayed`, then a look at `keptRuns`, the toasts in `said` or the planned
 * notifications.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type ChallengeRun, isPlayed } from '../../../shared/learning/challenge-run'
import { ChallengeCoupleInfo, CursorResults, MessageInfo, UserInfo } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { refusals } from '../../../shared/wire/refusals'
import { ownAppId } from '../../core/edition'
import { beginSession } from '../../core/session'
import { setUi } from '../../core/ui'
import { network } from '../../device/network'
import { notifications } from '../../device/notifications'
import { ask, CallFailure } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import {
  isHeldBack,
  keepRun,
  keptRuns,
  recordRun,
  renew,
  renewReminder,
  sendPlayed,
} from './challenges'

vi.mock('../../remote', async original => ({ ...(await original()), ask: vi.fn() }))

/**
 * Toasts gather here across the tests, so one that compares them must know or clear what came
 * before.
 */
const said: string[] = []

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  setUi({
    toast: message => said.push(message),
    ask: async () => undefined,
    loading: () => () => {},
  })
  // Each test starts with databases and a session of its own, so kept runs don't reach the next.
  useDatabases(await openMemoryDatabases())
  beginSession(UserInfo.create({ id: 'ann', name: 'Ann', loggedIn: true }))
})

/** A game that the learner has left, so that its result can be sent. */
const left = (id: string, more: Partial<ChallengeRun> = {}): ChallengeRun => ({
  ...{ id, userId: 'ann', appId: ownAppId(), timePerQuestion: 20, quizzes: [], rivals: {} },
  players: [
    ['ann', 'Ann'],
    ['bob', 'Bob'],
  ],
  ...{ turns: [], since: 1, surrendered: true, recorded: true },
  ...more,
})

test('a challenge that has to wait keeps back no others, and the learner reads of it once', async () => {
  const answer = { received: { coupleId: '7', gameId: '8' } }
  for (const run of [left('1'), left('2', answer), left('3', answer)]) {
    expect(isPlayed(run)).toBe(true)
    await keepRun(run)
  }
  // Run 1 is a new challenge and goes out with `updateChallenge`; the two with `received` are
  // answers and take another call, which succeeds.
  vi.mocked(ask).mockImplementation(async name => {
    if (name === 'updateChallenge') {
      throw new CallFailure('refused', 'Too many attempts', refusals.tooManyAttempts)
    }
    return { result: [] as never }
  })
  await sendPlayed()
  // The second round meets the same refusal, but must not repeat the toast.
  await sendPlayed()
  const kept = await keptRuns()
  expect(kept.map(run => [run.id, isHeldBack(run)])).toEqual([['1', true]])
  expect(said).toEqual([text('challengeWaits')])
})

test('a challenge that is somebody else’s is given up', async () => {
  await keepRun(left('4', { received: { coupleId: '7', gameId: '8' } }))
  // This refusal is final, unlike too many attempts: the run is dropped instead of kept for
  // another round.
  const refusal = new CallFailure('refused', 'Only who was challenged answers', refusals.notAllowed)
  vi.mocked(ask).mockReset().mockRejectedValue(refusal)
  await sendPlayed()
  expect(await keptRuns()).toEqual([])
})

test('whoever has challenged somebody without an account any more is told so', async () => {
  said.length = 0
  await keepRun(left('5'))
  const refusal = new CallFailure('refused', 'No opponents', refusals.impossible)
  vi.mocked(ask).mockReset().mockRejectedValue(refusal)
  await sendPlayed()
  expect(await keptRuns()).toEqual([])
  expect(said).toEqual([text('personGone')])
})

test('a new challenge that was left ends with its time, and nobody hears of it', async () => {
  // Nothing can be sent, so a run that disappears was dropped on the device itself.
  vi.mocked(ask).mockReset().mockRejectedValue(new CallFailure('network', 'Failed to fetch'))
  const quizzes = [{ id: 7 } as ChallengeRun['quizzes'][0]]
  // Undoes the marks that `left` sets. With `since` at 1, the 20 seconds for its one question are
  // long over.
  const run = left('left', { quizzes, recorded: undefined, surrendered: undefined })
  await keepRun(run)
  await keepRun({ ...run, id: 'still open', since: Date.now() })
  // A question may take more time than one, but nobody plays three in one moment.
  const called = { quizzes: [...quizzes, ...quizzes, ...quizzes, ...quizzes], turns: [null] }
  // Four questions of 20 seconds make 80. Only 50 have passed, but three turns are still open, and
  // the run is dropped before its whole time is up.
  await keepRun({ ...run, ...called, id: 'interrupted', since: Date.now() - 50_000 })
  await keepRun({ ...run, id: 'played', turns: [null], recorded: true })
  await sendPlayed()
  expect((await keptRuns()).map(({ id }) => id).sort()).toEqual(['played', 'still open'])
})

test('a planned reminder is taken back when its challenge was played, also without a network', async () => {
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  const planned = vi.spyOn(notifications, 'replaceAll').mockResolvedValue()
  const content = JSON.stringify({ message: 'Bob has sent you a challenge' })
  const sendTime = Date.now()
  // `objectId` ties the notice to challenge 7, and the message in its content becomes the
  // reminder's title.
  const notice = MessageInfo.create({ id: '1', objectId: '7', kind: 1, content, sendTime })
  const answers: Record<string, unknown> = {
    getMyBeChallengeCoupleInfos: [ChallengeCoupleInfo.create({ id: '7' })],
    getMessageByUser: CursorResults.create({ results: [notice] }),
  }
  vi.mocked(ask).mockImplementation(async name => ({ result: answers[name] as never }))
  /** The titles of the reminders of challenges. */
  const titles = () =>
    planned.mock.calls.findLast(([kind]) => kind === 3)?.[1].map(({ title }) => title)
  await renewReminder()
  expect(titles()).toEqual(['Bob has sent you a challenge'])

  // The notices arrive only after the result was sent.
  let letArrive = () => {}
  const late = new Promise<void>(resolve => {
    letArrive = resolve
  })
  vi.mocked(ask).mockImplementation(async name => {
    if (name === 'getMessageByUser') await late
    return { result: answers[name] as never }
  })
  await keepRun(left('2', { received: { coupleId: '7', gameId: '8' } }))
  // This renewal starts before the result is sent and gets its notices afterwards. By then the run
  // is no longer kept, yet the challenge must not be announced again.
  const renewed = renewReminder()
  await sendPlayed()
  expect(await keptRuns()).toEqual([])
  letArrive()
  await renewed
  expect(titles()).toEqual([])

  // In a new session, the unchanged replies bring the reminder back, so there is one to take away
  // without a network.
  beginSession(UserInfo.create({ id: 'ann', name: 'Ann', loggedIn: true }))
  vi.mocked(ask).mockImplementation(async name => ({ result: answers[name] as never }))
  await renewReminder()
  expect(titles()).toHaveLength(1)
  vi.mocked(ask).mockRejectedValue(new CallFailure('network', 'Failed to fetch'))
  const run = left('1', { received: { coupleId: '7', gameId: '8' }, recorded: undefined })
  await keepRun(run)
  await recordRun(run)
  // The reminders may be replaced only after `recordRun` has returned.
  await vi.waitFor(() => expect(titles()).toEqual([]))
})

test('whoever looks at a challenge sees how it ended, however slow the service is', async () => {
  vi.useFakeTimers()
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(true)
  const known = ChallengeCoupleInfo.create({ id: '7', status: 1 })
  const result = ChallengeCoupleInfo.copy(known, { status: 2 })
  vi.mocked(ask).mockReset()
  vi.mocked(ask).mockImplementation(
    () => new Promise(resolve => setTimeout(resolve, 10_000, { result })),
  )
  // Without a signal, `renew` stops waiting before the reply comes and settles for the known
  // status 1. With one, it waits the ten seconds and returns status 2.
  const found = Promise.all([renew(known), renew(known, new AbortController().signal)])
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect((await found).map(couple => couple?.status)).toEqual([1, 2])
})
