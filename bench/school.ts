import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { Device } from '../server/testing/device'
import { startPostgres } from '../server/testing/postgres'
import type { Bench, Row } from './bench'
import { startService } from './start-service'

const pupils = 500
/** On the first morning, all pupils of a large school register within so many minutes. */
const newPupils = 800
const firstMinutes = 5
/** So many of them have accounts that somebody guesses at. */
const guessedAt = 100
/** More pupils on a machine that is slower or busy only wait longer, so a morning takes so many times what they need. */
const ease = 1.5
/** In halves of a second: about as long as the app repeats a call that the service was too busy for. */
const usualTries = 20
/** The app goes on for two minutes when somebody registers, with pauses of about this length. */
const newPauseMs = 3000
const newTries = 40
/** The next place for a password may be free only after some seconds. */
const longTries = 60

/**
 * All pupils of a school begin at the same address, while somebody there tries to keep them out and to guess
 * passwords.
 */
export const school: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'school-'))
  const postgres = await startPostgres()
  try {
    const file = join(folder, 'study.sqlite')
    return [
      ...(await firstMorning('SQLite', file)),
      ...(await firstMorning('PostgreSQL', postgres.url)),
      ...(await morning('SQLite', file)),
      ...(await morning('PostgreSQL', postgres.url)),
    ]
  } finally {
    await postgres.stop()
    rmSync(folder, { recursive: true })
  }
}

async function firstMorning(engine: string, database: string): Promise<Row[]> {
  const { address, child } = await startService('ours', database)
  const waits = await Promise.all(
    Array.from({ length: newPupils }, async () => {
      await setTimeout(Math.random() * firstMinutes * 60_000)
      const device = new Device(address)
      device.pauseMs = newPauseMs
      return firstAnswer(device, undefined, newTries)
    }),
  )
  child.kill()
  return rowsOf(`${engine}, first morning`, waits, 15)
}

async function morning(engine: string, database: string): Promise<Row[]> {
  const { address, child } = await startService('ours', database)
  const known = Array.from({ length: pupils / 2 }, (_, index) => `pupil-from-home-${index}`)
  const elsewhere = { 'X-Forwarded-For': '192.0.2.1' }
  for (const account of known) await new Device(address, elsewhere).signUp(account)

  const victim = new Device(address)
  await victim.signUp('victim')
  const morningMs = (await timeOf(() => victim.signIn('victim'))) * pupils * ease
  console.log(`${engine}: the pupils come within ${Math.ceil(morningMs / 60_000)} minutes`)
  const guessers = [
    new Guesser(address, ['victim']),
    new Guesser(address, known.slice(0, guessedAt)),
  ]
  const start = performance.now()
  // They use up what is free before the first pupil comes.
  for (const guesser of guessers) await guesser.run(() => !guesser.isSlowed)
  const isOver = new AbortController()
  const goesOn = () => !isOver.signal.aborted
  const attack = [
    nameInventor(address, goesOn),
    accountMaker(address),
    ...guessers.map(guesser => guesser.run(goesOn)),
  ] as const
  const waits = await Promise.all(
    Array.from({ length: pupils }, async (_, index) => {
      await setTimeout(Math.random() * morningMs)
      return firstAnswer(new Device(address), known[index])
    }),
  )
  // On the own device, this works in the middle of the attack.
  await victim.signIn('victim')
  isOver.abort()
  const minutes = (performance.now() - start) / 60_000
  const [invented, made] = await Promise.all(attack)
  const [one = 0, many = 0] = guessers.map(({ looked }) => looked)
  const late = await Promise.all(
    known
      .slice(0, guessedAt)
      .filter((_, index) => waits[index] === undefined)
      .map(account => firstAnswer(new Device(address), account, longTries)),
  )
  child.kill()
  console.log(`${engine}: ${invented} names invented, ${made} accounts made in bad faith`)
  console.log(
    `${engine}: ${late.length} of ${guessedAt} could begin only when nobody guessed at them`,
  )
  // Two more for each account whose owner has signed in meanwhile.
  const mostGuesses = Math.ceil(4 * guessedAt + 200 + 7 * minutes)
  return [
    ...rowsOf(engine, waits.slice(guessedAt), 15),
    ...rowsOf(`${engine}, after the guesses`, late, 30),
    {
      name: `${engine}: guesses at one`,
      ours: one,
      aim: 10 + Math.floor(minutes / 15),
      unit: 'passwords',
    },
    { name: `${engine}: guesses at many`, ours: many, aim: mostGuesses, unit: 'passwords' },
  ]
}

function rowsOf(name: string, waits: readonly (number | undefined)[], aim: number): Row[] {
  const entered = waits.filter(ms => ms !== undefined)
  return [
    { name: `${name}: kept out`, ours: waits.length - entered.length, aim: 0, unit: 'pupils' },
    { name: `${name}: longest start`, ours: Math.max(0, ...entered) / 1000, aim, unit: 's' },
  ]
}

/** In milliseconds, on average. */
async function timeOf(work: () => Promise<unknown>) {
  const times = 10
  const start = performance.now()
  for (let time = 0; time < times; time++) await work()
  return (performance.now() - start) / times
}

/** Half of the pupils already have an account, but are on a new device. Returns how long it took. */
async function firstAnswer(device: Device, account: string | undefined, tries = usualTries) {
  device.maxTries = tries
  const start = performance.now()
  try {
    const user = account
      ? await device.signIn(account)
      : await device.signUp(`pupil-${device.id.slice(0, 8)}`)
    if (user?.loginResult !== 0) return undefined
    await device.call('updateCardProgress', { records: [device.progress('7')] })
    return performance.now() - start
  } catch {
    return undefined
  }
}

async function nameInventor(address: string, goesOn: () => boolean) {
  let count = 0
  for (; goesOn(); count++) await new Device(address).signIn(`invented-${count}`)
  return count
}

async function accountMaker(address: string) {
  let count = 0
  for (; count < 300; count++) await new Device(address).signUp(`bad-faith-${count}`)
  return count
}

/** Tries passwords for these accounts in turn. */
class Guesser {
  private guesses = 0
  /** How many passwords the service has looked at. */
  looked = 0
  isSlowed = false

  constructor(
    private readonly address: string,
    private readonly accounts: readonly string[],
  ) {}

  async run(goesOn: () => boolean) {
    while (goesOn()) {
      const device = new Device(this.address)
      device.maxTries = 1
      const account = this.accounts[this.guesses++ % this.accounts.length]!
      const user = await device.signIn(account, `guess ${this.guesses}`).catch(() => undefined)
      if (user) this.looked++
      else this.isSlowed = true
    }
  }
}
