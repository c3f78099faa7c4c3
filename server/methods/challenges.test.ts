/*
 * Plays challenges between learners and checks what the service makes of them. Games are built
 * with the same shared functions that turn answers into a run, a game and couples, and are then
 * sent by the devices of host and opponents. A host's game gives one couple for each opponent, and
 * an opponent's answers go back with the ids of that couple and its game. Tests share one
 * database, so learners' names differ from test to test. The last test moves the clock and
 * therefore has to stay last.
 */
import { afterAll, expect, test, vi } from 'vitest'
import {
  answerQuiz,
  type ChallengeRun,
  couplesOf,
  gameOf,
} from '../../shared/learning/challenge-run'
import { answersOf, type Quiz } from '../../shared/learning/challenges'
import { GameType } from '../../shared/records/codes'
import { refusals } from '../../shared/wire/refusals'
import { openStore } from '../store/open-store'
import { appId, type Device } from '../testing/device'
import { useService } from '../testing/service'

const { database, learner, noticesOf } = useService()
afterAll(() => void vi.useRealTimers())

/**
 * The result is typed as three devices, however many names are given, so take out no more than
 * were named.
 */
async function learners(...names: string[]) {
  const devices = await Promise.all(names.map(name => learner(`${name}-smith`)))
  return devices as [Device, Device, Device]
}

const quizzes = [7, 8].map(
  (id): Quiz => ({
    id,
    parentId: 1,
    topicId: 1,
    topicName: '',
    questionText: 'x',
    hint: '',
    level: 0,
    questionImage: '',
    questionSound: '',
    correctIndex: 0,
    answers: [
      { a: 'yes', i: 0 },
      { a: 'no', i: 1 },
    ],
  }),
)

/** A game in which somebody answers each question after so many seconds, right where that is above 0. */
function played(
  seconds: readonly number[],
  players: readonly Device[],
  more: Partial<ChallengeRun> = {},
) {
  // The names sent are wrong on purpose: those that come back have to be the ones of the accounts.
  const names = players.map(({ userId }) => [userId, 'not my name'] as const)
  const start: ChallengeRun = {
    id: 'd',
    userId: '',
    appId,
    players: names,
    timePerQuestion: 20,
    quizzes,
    rivals: {},
    turns: [],
    since: 1,
    ...more,
  }
  // Each answer counts from the moment its question began. Seconds 3 and -4 give a right answer
  // after 3 seconds, then a wrong one after 4.
  return seconds.reduce(
    (run, second) =>
      answerQuiz(run, { right: second > 0, index: 0 }, run.since + Math.abs(second) * 1000),
    start,
  )
}

/**
 * The host has answered both questions right, after 3 and 4 seconds; the scores expected below
 * rest on these times.
 */
async function send(host: Device, ...opponents: Device[]) {
  const game = gameOf(played([3, 4], [host, ...opponents]))
  const couples = await host.call('updateChallenge', { userId: host.userId, game })
  return couples.map(couple => couple!)
}

/**
 * Sends the first couple of the run, so the run should have a single opponent.
 */
const answer = (device: Device, run: ChallengeRun) =>
  device.call('updateChallengeInfo', { couple: couplesOf(run)[0]! })

/**
 * The empty name lists the challenges one has sent, "Be" those one has been sent, and "Completes"
 * those that are over.
 */
const idsIn = async (device: Device, list: 'Be' | '' | 'Completes') => {
  const asked = { userId: device.userId, before: -1, appId }
  const found = await (list === 'Completes'
    ? device.call('getMyChallengeCompletes', asked)
    : device.call(`getMy${list}ChallengeCoupleInfos`, asked))
  return found.map(couple => couple?.id)
}

test('whoever has left is left out of a challenge', async () => {
  const [kim, tom, lea] = await learners('kim', 'tom', 'lea')
  const store = openStore(database())
  // Deletes the account directly, so the host still names a player who is gone.
  await store.run('DELETE FROM Account WHERE id = ?', lea.userId)
  await store.close()
  expect(await send(kim, lea, tom)).toMatchObject([{ competitorName: 'tom-smith' }])
  const isImpossible = expect.objectContaining({ code: refusals.impossible })
  // With nobody left to play against, the whole challenge is refused.
  await expect(send(kim, lea)).rejects.toEqual(isImpossible)
})

test('two opponents answer at the same moment, and only their own first answers count', async () => {
  const [ann, bob, eve] = await learners('ann', 'bob', 'eve')
  const couples = await send(ann, bob, eve)
  const [ofBob, ofEve] = couples as [(typeof couples)[0], (typeof couples)[0]]
  expect(ofBob).toMatchObject({ hostName: 'ann-smith', competitorName: 'bob-smith', status: 0 })
  // The couple made last comes first.
  expect(await idsIn(ann, '')).toEqual([ofEve.id, ofBob.id])
  expect(await idsIn(bob, 'Be')).toEqual([ofBob.id])

  const game = await bob.call('getChallengeGame', { id: ofBob.gameId })
  expect(game?.playerNames.get(ann.userId)).toBe('ann-smith')
  const rivals = Object.fromEntries(answersOf(ofBob, ann.userId))
  // Builds the run as an opponent's device would have it: with the ids it received and the host's
  // answers as rivals.
  const runOf = (device: Device, { id, gameId }: typeof ofBob, ...seconds: number[]) =>
    played(seconds, [ann, device], { received: { coupleId: id!, gameId: gameId! }, rivals })

  // Eve plays in the same game, but this couple is Bob's.
  await expect(answer(eve, runOf(eve, ofBob, 1, 1))).rejects.toEqual(
    expect.objectContaining({ code: refusals.notAllowed }),
  )
  // Sent together, to show that neither answer overwrites the other.
  await Promise.all([answer(bob, runOf(bob, ofBob, 2, -1)), answer(eve, runOf(eve, ofEve, 1, 1))])
  // These times would win Bob both questions, and the next call would have him give up. Neither
  // may change his first answers.
  await answer(bob, runOf(bob, ofBob, 1, 1))
  await answer(bob, { ...runOf(bob, ofBob, 1), surrendered: true })

  const scores = async ({ id }: typeof ofBob) => {
    const couple = await ann.call('getChallengeCoupleInfo', { id })
    return [couple?.scores.get(ann.userId), couple?.scores.get(couple.competitorId!)]
  }
  // A question goes to the quicker right answer. Bob's 2 seconds beat Ann's 3, but his second
  // answer is wrong, so it is 1 to 1. Eve's 1 and 1 beat 3 and 4, so it is 0 to 2.
  expect([await scores(ofBob), await scores(ofEve)]).toEqual([
    [1, 1],
    [0, 2],
  ])
  expect([await idsIn(ann, ''), await idsIn(bob, 'Be')]).toEqual([[], []])
  expect(await idsIn(bob, 'Completes')).toEqual([ofBob.id])

  // One of them has answered on two devices.
  const told = (await noticesOf(ann)).map(({ content, objectId }) => [content.event, objectId])
  expect(told.sort()).toEqual(
    [
      ['played', ofBob.id],
      ['played', ofEve.id],
    ].sort(),
  )
  // Eve hears of the challenge but not of her own answers. The gameId in her notice is the id of
  // the couple.
  expect(await noticesOf(eve)).toMatchObject([
    { objectId: ofEve.id, content: { event: 'challenge', gameId: ofEve.id } },
  ])
})

// Each case has a name, what it changes in the questions, and the answer sent. Right would be
// index 0, the text "yes" and "They say yes every day".
test.each([
  ['choice', {}, { index: 1 }],
  ['spelling', { gameType: GameType.spelling }, { index: 0, text: 'no' }],
  [
    'word order',
    { gameType: GameType.order, questionText: 'They say ___ every day' },
    { index: 0, text: 'say They yes every day' },
  ],
])('a wrong %s that is called right wins nothing, for neither player', async (name, more, sent) => {
  // The first letter of the case keeps the names apart, as the test runs three times on one
  // database.
  const [zoe, kim] = await learners(`zoe-${name[0]}`, `kim-${name[0]}`)
  const asked = quizzes.map(quiz => ({ ...quiz, ...more }))
  // Answers each question after a millisecond and claims to be right, so speed can't be the reason
  // for the score of 0.
  const cheated = (players: readonly Device[], received: Partial<ChallengeRun> = {}) =>
    asked.reduce(
      run => answerQuiz(run, { right: true, ...sent }, run.since + 1),
      played([], players, { quizzes: asked, ...received }),
    )
  const game = gameOf(cheated([zoe, kim]))
  const [couple] = await zoe.call('updateChallenge', { userId: zoe.userId, game })
  const received = { coupleId: couple!.id!, gameId: couple!.gameId! }
  await answer(kim, cheated([zoe, kim], { received }))
  const found = await zoe.call('getChallengeCoupleInfo', { id: couple!.id })
  expect([...found!.scores.values()]).toEqual([0, 0])
})

test('nobody else sees a challenge, and a refused one is gone', async () => {
  const [mai, leo, noah] = await learners('mai', 'leo', 'noah')
  const [couple] = await send(mai, leo)
  const { gameId, id } = couple!
  expect(await noah.call('getChallengeGame', { id: gameId })).toBeUndefined()
  expect(await noah.call('getChallengeCoupleInfo', { id })).toBeUndefined()
  // Fails without an error and without effect: Leo still has the challenge afterwards.
  await noah.call('deleteChallengeInfo', { id, gameId })
  expect(await idsIn(leo, 'Be')).toEqual([id])
  await leo.call('deleteChallengeInfo', { id, gameId })
  // Once the opponent refuses, it is gone from the host's list too.
  expect([await idsIn(leo, 'Be'), await idsIn(mai, '')]).toEqual([[], []])
  // A challenge needs at least one opponent.
  await expect(send(mai)).rejects.toThrow()
})

test('who has played with somebody is no stranger to them', async () => {
  const [tess, pia, rob] = await learners('tess', 'pia', 'rob')
  const [couple] = await send(tess, pia)
  const { gameId, id } = couple!
  // Writes the row that counts a learner's challenges to strangers, to last for another hour, so
  // that further ones are refused at once.
  const useUp = async ({ userId }: Device) => {
    const row = { name: `strangers of ${userId}`, forgottenAt: Date.now() + 3_600_000 }
    const store = openStore(database())
    await store.put('Attempt', row, 'name')
    await store.close()
  }
  await useUp(tess)
  await useUp(pia)
  const refused = expect.objectContaining({ code: refusals.tooManyAttempts })
  // Having sent Pia a challenge isn't enough: until she answers, she still counts as a stranger.
  await expect(send(tess, pia)).rejects.toEqual(refused)
  await answer(pia, played([1, 1], [tess, pia], { received: { coupleId: id!, gameId: gameId! } }))
  // Her answer makes them known to each other in both directions, though the attempts of both are
  // used up.
  expect(await send(tess, pia)).toHaveLength(1)
  expect(await send(pia, tess)).toHaveLength(1)
  // One stranger among the opponents is enough to have the whole challenge refused.
  await expect(send(tess, pia, rob)).rejects.toEqual(refused)
})

test('after two days the time is up, but what was played by then still counts', async () => {
  const [rosa, ivy] = await learners('rosa', 'ivy')
  const [couple] = await send(rosa, ivy)
  // 49 hours are just past the two days. Only Date is replaced, so that timers, and the requests
  // that rely on them, go on as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 49 * 3_600_000 })
  const state = async () => {
    const found = await rosa.call('getChallengeCoupleInfo', { id: couple!.id })
    return [found?.status, found?.playerStates.get(ivy.userId)]
  }
  expect([await idsIn(ivy, 'Be'), await idsIn(ivy, 'Completes')]).toEqual([[], [couple!.id]])
  // The couple is over without an answer from Ivy. When hers comes in late, her own state changes
  // from 3 to 1, while the status of the couple stays.
  expect(await state()).toEqual([1, 3])
  const received = { coupleId: couple!.id!, gameId: couple!.gameId! }
  await answer(ivy, played([1, 1], [rosa, ivy], { received }))
  expect(await state()).toEqual([1, 1])
})
