/*
 * Plays two versions of the message format against each other, the current one and one whose user
 * record has two later fields. A request goes from the earlier to the next version, then replies
 * come back, written for the fields that the reader says it knows.
 */
import { expect, test, vi } from 'vitest'
import * as records from '../records'
import { flag, list, text } from '../records/fields'
import { record } from '../records/record'
import * as earlier from './wire'

const withMore = record(
  records.UserInfo.name,
  records.UserInfo.signature,
  Object.fromEntries(records.UserInfo.fields),
  { ...records.UserInfo.options, later: { likesTea: flag(true), pets: list(text) } },
)

/** The message format of a version whose `UserInfo` has two more fields. */
async function loadNext(): Promise<typeof earlier> {
  // Without the reset, the import below would return the cached module with the old records. The
  // copy imported at the top stays as it was.
  vi.resetModules()
  vi.doMock('../records', () => ({
    ...records,
    allRecords: records.allRecords.map(type => (type === records.UserInfo ? withMore : type)),
  }))
  return import('./wire')
}

test('apps from before and after a new field understand the same service', async () => {
  const next = await loadNext()
  expect([earlier.knownFields, next.knownFields]).toEqual(['', 'UserInfo:2'])

  const change = { user: records.UserInfo.create({ account: 'ann' }), fromEditor: true }
  const { name, args } = next.readRequest(earlier.writeRequest('/', 'updateUserInfor', change))
  const { user } = args as typeof change
  expect(name).toBe('updateUserInfor')
  // The request carried neither field, so both hold their defaults.
  expect(user).toMatchObject({ account: 'ann', likesTea: true, pets: [] })
  // Imported only now, because after the reset the next version uses a fresh instance of this
  // module.
  const { unsentFields } = await import('../records/record')
  expect(unsentFields(user)).toEqual(['likesTea', 'pets'])

  const stored = withMore.create({ account: 'ann', likesTea: false, pets: ['Rex'] }) as never
  const answer = (known: string) =>
    next.writeReply('getUserInfoForDevice', stored, next.parseKnown(known))
  expect(earlier.readReply('getUserInfoForDevice', answer(earlier.knownFields))).toMatchObject({
    result: { account: 'ann' },
  })
  expect(next.readReply('getUserInfoForDevice', answer(next.knownFields))).toMatchObject({
    result: { likesTea: false, pets: ['Rex'] },
  })
  // The number counts later fields in their order: with 1, only likesTea is sent, and pets falls
  // back to its empty default.
  expect(next.readReply('getUserInfoForDevice', answer('UserInfo:1'))).toMatchObject({
    result: { likesTea: false, pets: [] },
  })
})
