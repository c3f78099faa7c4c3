import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { Device } from '../server/testing/device'
import { startPostgres } from '../server/testing/postgres'
import type { Bench, Row } from './bench'
import { startService } from './start-service'

const pupils = 500
/** More pupils on a machine that is slower or busy only wait longer, so a morning takes so many times what they need. */
const ease = 1.5
/** In halves of a second: about as long as the app repeats a call that the service was too busy for. */
const patience = 20

/**
 * All pupils of a school begin at the same address, while somebody there tries to keep them out and to guess
 * passwords.
 */
export const school: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'school-'))
  const postgres = await startPostgres()
  try {
    return [
      ...(await morning('SQLite', join(folder, 'study.sqlite'))),
      ...(await morning('PostgreSQL', postgres.url)),
    ]
  } finally {
    await postgres.stop()
    rmSync(folder, { recursive: true })
  }
}

async function morning(engine: string, database: string): Promise<Row[]> {
  const { address, child } = await startService('ours', database)
  const known = Array.from({ length: pupils / 2 }, (_, index) => `pupil-from-home-${index}`)
  const elsewhere = { 'X-Forwarded-For': '192.0.2.1' }
  for (const account of known) await new Device(address, elsewhere).signUp(account)

  const isOver = new AbortController()
  const victim = new Device(address)
  await victim.signUp('victim')
  const morningMs = (await timeOf(() => victim.signIn('victim'))) * pupils * ease
  const attack = [
    nameInventor(address, isOver.signal),
    accountMaker(address),
    guesser(address, ['victim'], isOver.signal),
    guesser(address, known, isOver.signal),
  ] as const
  const waits = await Promise.all(
    Array.from({ length: pupils }, async (_, index) => {
      await setTimeout(Math.random() * morningMs)
      return begin(new Device(address), known[index])
    }),
  )
  // On the own device, this works in the middle of the attack.
  await victim.signIn('victim')
  isOver.abort()
  const [invented, made, one, many] = await Promise.all(attack)
  child.kill()
  console.log(`${engine}: ${invented} names invented, ${made} accounts made in bad faith`)
  const entered = waits.filter(ms => ms !== undefined)
  const minutes = morningMs / 60_000
  return [
    { name: `${engine}: kept out`, ours: pupils - entered.length, aim: 0, unit: 'pupils' },
    { name: `${engine}: longest start`, ours: Math.max(...entered) / 1000, aim: 15, unit: 's' },
    { name: `${engine}: guesses at one`, ours: one, aim: 10, unit: 'passwords' },
    { name: `${engine}: guesses at all`, ours: many, aim: 200 + 7 * minutes, unit: 'passwords' },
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
async function begin(device: Device, account: string | undefined) {
  device.maxTries = patience
  const start = performance.now()
  try {
    const user = account
      ? await device.signIn(account)
      : await device.signUp(`pupil-${device.id.slice(0, 8)}`)
    if (user?.loginResult !== 0) return undefined
    await device.call('updateCardProgress', { records: [device.progress('7')] })
    return performance.now() - start
  } catch (error) {
    console.warn(error)
    return undefined
  }
}

async function nameInventor(address: string, signal: AbortSignal) {
  let count = 0
  for (; !signal.aborted; count++) await new Device(address).signIn(`invented-${count}`)
  return count
}

async function accountMaker(address: string) {
  let count = 0
  for (; count < 300; count++) await new Device(address).signUp(`bad-faith-${count}`)
  return count
}

/** Tries passwords for these accounts in turn. Returns how many the service has looked at. */
async function guesser(address: string, accounts: readonly string[], signal: AbortSignal) {
  let looked = 0
  for (let guess = 0; !signal.aborted; guess++) {
    const device = new Device(address)
    device.maxTries = 1
    const account = accounts[guess % accounts.length]!
    const user = await device.signIn(account, `guess ${guess}`).catch(() => undefined)
    if (user) looked++
  }
  return looked
}
