/*
 * Times how long the app takes to fetch a learner's answers from a service, compared with
 * inserting the same records directly in a worker. Each run synchronises first, as the records
 * that arrive are the input of the baseline, and then empties the tables for the next run.
 */
import { CardProgress, KnownMark, UserInfo } from '../shared/records'
import { beginAsGuest, beginSession } from '../src/core/session'
import { learner } from '../src/data/learner/learner'
import { useDatabases } from '../src/data/sync/databases'
import { connect } from '../src/remote/connection'
import { openDatabases } from '../src/storage/testing/open-databases'
import { askWorker, median, timeOf } from './bench'
import { inserting } from './topic'

interface Service {
  address: string
  id: string
  session: string
}

const runs = 3

export async function measure({ address, id, session }: Service) {
  const databases = await openDatabases()
  useDatabases(databases)
  connect({ base: address, session })
  beginAsGuest('bench')
  beginSession(UserInfo.create({ id, account: id, name: id, loggedIn: true }))
  const own = databases.learner.store(CardProgress)
  const marks = databases.learner.store(KnownMark)
  const bare = askWorker(
    new Worker(new URL('./first-synchronisation-worker.ts', import.meta.url), { type: 'module' }),
  )
  const times = { baseline: [] as number[], ours: [] as number[] }
  for (let run = 0; run < runs; run++) {
    times.ours.push(await timeOf(() => learner().progress.synchronise()))
    // Sorted by id, as the worker expects. The count keeps an incomplete synchronisation from
    // passing as a fast one.
    const records = await own.load('true ORDER BY id')
    if (records.length !== 60_000) throw new Error(`Only ${records.length} answers have arrived`)
    const [sql, rows] = inserting(CardProgress, records)
    times.baseline.push(await timeOf(() => bare({ sql, rows })))
    // The marks go with the records, so that no run starts with anything left by the previous one.
    await databases.learner.write(own.removing('true'), marks.removing('true'))
  }
  return { baseline: median(times.baseline), ours: median(times.ours) }
}
