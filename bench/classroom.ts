/*
 * Measures how long calls take, and how many deadlocks occur, when a class of pupils uses two
 * service processes that share one database. The benchmark signs up the devices, makes them all
 * friends, and then runs four scenarios one after another. Each scenario passes actions to a loop
 * that runs its devices side by side and collects the durations. These become two rows per
 * scenario: the longest call in seconds, and the growth of the database's deadlock counter. The
 * scenarios need the accounts from the sign-up, and the processes and the database are stopped
 * even after a failure.
 */
import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import pg from 'pg'
import { Content } from '../server/data/content'
import { appId, Device } from '../server/testing/device'
import { startPostgres } from '../server/testing/postgres'
import { newOwnId } from '../shared/basics/own-ids'
import { appFolder } from '../shared/editions/chosen'
import { answerQuiz, type ChallengeRun, gameOf } from '../shared/learning/challenge-run'
import type { Quiz } from '../shared/learning/challenges'
import { Card, CardUserStatistic, Discussion, Profile, Topic } from '../shared/records'
import { TalkType } from '../shared/records/codes'
import type { Bench, Row } from './bench'
import { startService } from './start-service'

const pupils = 30
const rounds = 8
/** A pupil makes the next call within this time. */
const pauseMs = 2000
const cardsInTopic = 20
const topicIds = ['70', '71']
/** Only answers to questions that exist are counted. */
const cardIds = new Content(appFolder).select(Card, 'true').map(({ id }) => id!)
const ownCards = 500

/**
 * The pupils of a class do the same things at the same time, at two processes that share a PostgreSQL. None of them
 * should have to wait for another one's transaction.
 */
export const classroom: Bench = async () => {
  const postgres = await startPostgres()
  const services = [
    await startService('ours', postgres.url),
    await startService('ours', postgres.url),
  ]
  const client = new pg.Client({ connectionString: postgres.url })
  await client.connect()
  // Reads a running total over all databases of the server, so only the difference between two
  // calls says anything. The cast to int matters because a sum of bigints is numeric, which the
  // client returns as a string.
  const deadlocks = async () => {
    // The database counts them once in a second.
    await setTimeout(1500)
    const { rows } = await client.query('SELECT sum(deadlocks)::int AS count FROM pg_stat_database')
    return rows[0].count as number
  }
  try {
    const addresses = services.map(({ address }) => address)
    const devices = await Promise.all(
      Array.from({ length: pupils }, async (_, index) => {
        // Pupils with an even index talk to the first process and the others to the second, 15
        // each.
        const device = new Device(addresses[index % 2]!)
        await device.signUp(`pupil-${index}`)
        return device
      }),
    )
    const rows: Row[] = []
    const measure = async (name: string, run: () => Promise<number[]>) => {
      const before = await deadlocks()
      const times = (await run()).sort((a, b) => a - b)
      const found = (await deadlocks()) - before
      const median = times[Math.floor(times.length / 2)]!
      const [typical, longest] = [median, times.at(-1)!].map(Math.round)
      console.log(`${name}: median ${typical} ms, longest ${longest} ms, ${found} deadlocks`)
      // The longest time is already rounded to milliseconds, so 1234 ms becomes 1.234 s and misses
      // the aim of 1. A single deadlock misses the aim of 0.
      rows.push(
        { name: `${name}: longest`, ours: longest! / 1000, aim: 1, unit: 's' },
        { name: `${name}: deadlocks`, ours: found, aim: 0, unit: 'deadlocks' },
      )
    }
    // One device after another, so that this preparation has no concurrent calls: 30 pupils with
    // 29 friends each make 870 calls.
    for (const device of devices) await befriend(device, devices)
    await measure('friends save points', () => eachOf(devices, savePoints))
    await measure('a class answers the same questions', () => eachOf(devices, countAnswers))
    await measure('somebody saves 500 cards', () => besideLongChange(devices))
    // SIGSTOP freezes a process without closing its connections, so a transaction that it has open
    // stays open with its locks. Its pupils start two seconds earlier, so that calls are under way
    // by then. Only the times of the pupils at the other process are returned. SIGCONT has to come
    // before waiting for `cut`, as the frozen process can't answer until then, and `allSettled`
    // keeps its failed calls from ending the benchmark.
    await measure('a process hangs', async () => {
      const [hung, healthy] = services as [(typeof services)[0], (typeof services)[0]]
      const there = devices.filter(({ address }) => address === hung.address)
      const others = devices.filter(({ address }) => address === healthy.address)
      const cut = Promise.allSettled([eachOf(there, savePoints), eachOf(there, write)])
      await setTimeout(pauseMs)
      hung.child.kill('SIGSTOP')
      const times = (await Promise.all([eachOf(others, savePoints), eachOf(others, write)])).flat()
      hung.child.kill('SIGCONT')
      await cut
      return times
    })
    return rows
  } finally {
    await client.end()
    for (const { child } of services) {
      // Listens before the signal is sent, so that the exit can't be missed. The database stops
      // only after both processes have ended.
      const ended = once(child, 'exit')
      child.kill()
      await ended
    }
    await postgres.stop()
  }
}

type Act = (device: Device, round: number, index: number) => Promise<unknown>

/** How long each call took, in milliseconds. */
async function eachOf(devices: readonly Device[], act: Act) {
  // The devices run concurrently, but each one waits for its answer before its next round. The
  // random pause of up to two seconds spreads the calls and isn't part of the times. 30 devices
  // with 8 rounds give 240 times, in the order in which the calls ended. One failed call rejects
  // the whole measurement.
  const times: number[] = []
  await Promise.all(
    devices.map(async (device, index) => {
      for (let round = 0; round < rounds; round++) {
        await setTimeout(Math.random() * pauseMs)
        const start = performance.now()
        await act(device, round, index)
        times.push(performance.now() - start)
      }
    }),
  )
  return times
}

async function befriend(device: Device, all: readonly Device[]) {
  const { userId } = device
  for (const { userId: friendId } of all) {
    if (friendId !== userId) await device.call('addFriends', { userId, friendId })
  }
}

/**
 * Shared by all devices, so each call sends a higher number than the one before: 10, then 20,
 * whoever makes it.
 */
let points = 0

/** Passes most of the friends. */
const savePoints: Act = device => {
  const { userId } = device
  points += 10
  const profile = { id: `${userId}_${appId}`, userId, topicId: appId, experience: points }
  return device.call('updateProfiles', { userId, records: [Profile.create(profile)] })
}

/** Each pupil is right elsewhere, and sends the topics in another order. */
const countAnswers: Act = (device, _round, index) => {
  const { userId } = device
  // Topic '71' is at position 1, so it takes the card ids from 20 to 39. Pupil 0 is right at cards
  // 0, 2, 4 and so on, pupil 1 at 1, 3, 5, which makes 10 right answers of 20 for both. Opposite
  // orders of the topics are what could make two transactions wait for each other.
  const counted = (index % 2 ? topicIds : topicIds.toReversed()).map(topicId => {
    const start = topicIds.indexOf(topicId) * cardsInTopic
    const ids = cardIds.slice(start, start + cardsInTopic)
    const isRight = (_id: string, card: number) => (card + index) % 2 === 0
    return CardUserStatistic.create({
      ...{ userId, appId, topicId, answerNum: cardsInTopic, correctNum: cardsInTopic / 2 },
      correctIds: new Map([['0', ids.filter(isRight)]]),
      incorrectIds: new Map([['0', ids.filter((id, card) => !isRight(id, card))]]),
    })
  })
  return device.call('updateCardUserStatistics', { counted })
}

const write: Act = device => {
  const entry = { appId, parentId: appId, type: TalkType.post, userId: device.userId }
  return device.call('insert', { discussion: Discussion.create({ ...entry, content: 'Hello' }) })
}

/** While the first one saves cards, the second one turns to them, and all others go on. */
async function besideLongChange([busy, friend, ...others]: readonly Device[]) {
  // Ends the friend's loop after the third save. Saving and calling both start without being
  // awaited, so they run beside the measured calls, and their own times aren't counted.
  let isSaving = true
  const saving = (async () => {
    for (let time = 0; time < 3; time++) await saveCards(busy!)
    isSaving = false
  })()
  const calling = (async () => {
    while (isSaving) {
      await challenge(friend!, [busy!])
      await setTimeout(pauseMs / 4)
    }
  })()
  const times = await Promise.all([
    eachOf(others, write),
    eachOf(others, (device, round) => challenge(device, [others[round]!, others[round + 1]!])),
    eachOf(others, device =>
      device.call('getFriendsActivities', { friendId: device.userId, appId }),
    ),
  ])
  await saving
  await calling
  return times.flat()
}

async function saveCards(device: Device) {
  const { userId } = device
  const lastUpdate = Date.now()
  const id = newOwnId()
  const topic = Topic.create({ id, parentId: '-100', userId, appId, name: 'Words', lastUpdate })
  const cards = Array.from({ length: ownCards }, (_, index) =>
    Card.create({ id: newOwnId(), parentId: id, userId, frontText: `${index}`, lastUpdate }),
  )
  // One call carries 501 records, the topic and its cards. New ids on each call make them new
  // records each time.
  await device.call('updateObjects', { records: [topic, ...cards] })
}

function challenge(host: Device, opponents: readonly Device[]) {
  const quizzes = [7, 8].map(quizOf)
  // The host comes first and is filtered out of the opponents, because a device can meet itself:
  // the one at position 3 does so in round 3, and then plays against one other. The reduction
  // answers once per quiz, so both are answered right before the run becomes a game.
  const start: ChallengeRun = {
    ...{ id: 'd', userId: host.userId, appId, timePerQuestion: 20, quizzes, rivals: {}, turns: [] },
    players: [host, ...opponents.filter(one => one !== host)].map(({ userId }) => [userId, 'x']),
    since: 1,
  }
  const game = gameOf(quizzes.reduce(run => answerQuiz(run, { right: true, index: 0 }, 2), start))
  return host.call('updateChallenge', { userId: host.userId, game })
}

const quizOf = (id: number): Quiz => ({
  ...{ id, parentId: 1, topicId: 1, topicName: '', questionText: 'x', hint: '', level: 0 },
  ...{ questionImage: '', questionSound: '', correctIndex: 0 },
  answers: [
    { a: 'yes', i: 0 },
    { a: 'no', i: 1 },
  ],
})
