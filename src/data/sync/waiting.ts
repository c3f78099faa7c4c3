import { Waiting, WaitingUpload } from '../../../shared/records'
import { text } from '../../../shared/texts'
import type { Owner } from './owner'

/** The names of the types of data, as shown to the learner. All other types are called progress. */
const names = {
  Card: 'myData',
  Topic: 'myData',
  upload: 'myData',
  Note: 'note',
  UserSetting: 'setting',
} as const

/** The names of the data that exists only on this device, without duplicates. */
export async function findWaiting({ databases, userId }: Owner): Promise<string[]> {
  const own = ['userId = ?', [userId]] as const
  const { account, learner } = databases
  const [waiting, uploads] = await Promise.all([
    Promise.all([account, learner].map(database => database.store(Waiting).load(...own))),
    learner.store(WaitingUpload).load(`${own[0]} AND isRefused IS NOT 1`, own[1]),
  ])
  const kinds = waiting.flat().map(({ kind }) => names[kind as keyof typeof names] ?? 'progress')
  const found = new Set([...kinds, ...(uploads.length ? ['myData' as const] : [])])
  return [...found].map(name => text(name))
}
