import { newUuid } from '../../../shared/basics/uuid'
import { withExperience } from '../../../shared/people/users'
import { Profile, Waiting } from '../../../shared/records'
import { fromJson, toJson } from '../../../shared/records/json'
import { refusals } from '../../../shared/wire/refusals'
import type { Change } from '../../storage/connection'
import { codeOf, type Exchange, type Merging } from '../sync/exchange'
import type { LocalTable } from '../sync/local-table'
import { readChange, type WaitingChange } from '../sync/waiting-change'

/** All of the learner's devices add to the experience. Each gain is stored separately until it is sent. */
export const sumOfGains: Merging<Profile> = {
  waits: 'gain',
  addsUp: true,

  async merge(here, profiles) {
    const waiting = await here.loadWaiting()
    const known = await here.known(profiles)
    return here.store.saving(
      profiles.map(theirs => {
        if (!waiting.some(({ recordId }) => recordId === theirs.id)) return theirs
        const { experience, lastUpdate } = theirs
        const mine = known.get(here.keyOf(theirs)) ?? theirs
        return withExperience(
          Profile.copy(mine, { experience, lastUpdate }),
          gainOf(waiting, theirs),
        )
      }),
    )
  },

  async receive(here, profiles) {
    const known = await here.known(profiles)
    return profiles.flatMap(profile => {
      const { experience } = profile
      const existing = known.get(here.keyOf(profile))
      const after = existing ? withExperience(existing, experience) : profile
      return gaining(here, after, experience)
    })
  },

  /** Repeats an unanswered request first, to know which gains the service's sums include. */
  async pushFirst(exchange) {
    const push = await loadPush(exchange.here)
    if (!push) return
    try {
      await sendPush(exchange, push)
    } catch (error) {
      // The service refused the request since its sums were outdated. Nothing was added, so the gains are
      // sent again.
      if (codeOf(error) !== refusals.changedMeanwhile) throw error
    }
  },

  /**
   * Sums are sent in one request, which is stored until it is answered. The service carries out a repeated
   * request only once, and refuses one that is based on outdated sums.
   */
  async push(exchange) {
    const { here } = exchange
    const push = await here.owner.mutex.runExclusive(async () => {
      const waiting = await here.loadWaiting()
      if (!waiting.length) return undefined
      const profiles = await here.stored(waiting)
      const row = { ...pushKey(here), request: newUuid(), time: await here.knownMark() }
      const value = profiles.map(profile => toJson(Profile, profile))
      const made: WaitingChange = { ...Waiting.create(row), content: { is: 'request', value } }
      const named = waiting.map(row => ({ ...row, request: made.request }))
      await here.database.write(here.savingWaiting([...named, made]))
      // As it is repeated: the service refuses a known request with other content.
      return loadPush(here)
    })
    if (push) await sendPush(exchange, push)
  },

  /** The gains of other devices come from these. */
  async waitAgain() {
    return []
  },

  /**
   * After a restore of the service, the sums here are only what still waits. The next exchange fetches the
   * service's and adds them up.
   */
  async startAgain(here, waiting, missing) {
    const profiles = await here.stored(waiting)
    const push = await loadPush(here)
    const isLost = push && missing.unanswered.has(push.request)
    return [
      ...here.forgettingMark(),
      ...(isLost ? here.settling([push]) : []),
      ...here.store.saving(
        profiles.map(profile =>
          withExperience(profile, gainOf(waiting, profile) - profile.experience),
        ),
      ),
    ]
  },
}

/** The changes that store a profile which already includes this gain. */
export function gaining(here: LocalTable<Profile>, profile: Profile, gain: number): Change[] {
  const row = here.toWaiting(profile, { is: 'gain', value: gain })
  return [
    ...here.store.saving([profile]),
    ...here.savingWaiting([{ ...row, id: `${row.id} ${newUuid()}` }]),
  ]
}

/** What a profile gained since the service's sum. */
const gainOf = (waiting: readonly WaitingChange[], { id }: Profile) =>
  waiting
    .filter(({ recordId }) => recordId === id)
    .reduce((sum, { content }) => sum + (content.is === 'gain' ? content.value : 0), 0)

/** Devices have stored pushes under this name, so "letter" stays. */
const pushKey = ({ kind, owner: { userId } }: LocalTable<Profile>) => ({
  id: `${kind} letter ${userId}`,
  kind: `${kind} letter`,
  userId,
})

async function loadPush(here: LocalTable<Profile>) {
  const [row] = await here.waiting.load('id = ?', [pushKey(here).id])
  return row && readChange('request', row)
}

async function sendPush(exchange: Exchange<Profile>, push: WaitingChange) {
  const { here } = exchange
  const { content, request, time: mark } = push
  const sent = content.is === 'request' ? content.value : []
  here.owner.signal.throwIfAborted()
  const profiles = sent.map(json => fromJson(Profile, json))
  const isTaken = await exchange.deliver(profiles, { request, mark })
  const told = (await here.loadWaiting()).filter(row => row.request === request)
  await here.database.write(
    here.settling([push]),
    here.settling(told, isTaken ? request : undefined),
  )
}
