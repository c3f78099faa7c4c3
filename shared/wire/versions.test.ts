/*
 * Checks that two versions of the message format understand each other by loading `wire` twice,
 * the second time with two more `later` fields in `UserInfo`. A request goes from the earlier copy
 * to the next one, then replies are written in the form that a header of known fields selects.
 */
import { expect, test, vi } from 'vitest'
import * as records from '../records'
import { allRecords } from '../records/all'
import { flag, list, publishedAs, text } from '../records/fields'
import { record } from '../records/record'
import * as earlier from './wire'

const { fields, name, options, signature } = records.UserInfo
const later = options.later ?? {}
const known = Object.keys(later).length
const published = Object.fromEntries(fields.filter(([field]) => !(field in later)))
/**
 * The property `pets` travels as `petz`, so the test tells the two names apart.
 */
const added = { ownsTeapot: flag(true), pets: publishedAs('petz', list(text)) }
const withMore = record(name, signature, published, { ...options, later: { ...later, ...added } })

/** The message format of a version whose `UserInfo` has two more fields. */
async function loadNext(): Promise<typeof earlier> {
  // The tables of signatures are built when the module loads, so it must be evaluated again, with
  // the mocks in place.
  vi.resetModules()
  vi.doMock('../records', () => records)
  vi.doMock('../records/all', () => ({
    allRecords: allRecords.map(type => (type === records.UserInfo ? withMore : type)),
  }))
  return import('./wire')
}

test('apps from before and after a new field understand the same service', async () => {
  const next = await loadNext()
  const countOf = (header: string) => next.parseKnown(header).get('UserInfo') ?? 0
  expect([earlier.knownFields, next.knownFields].map(countOf)).toEqual([known, known + 2])

  const change = { user: records.UserInfo.create({ account: 'ann' }), fromEditor: true }
  const { name, args } = next.readRequest(earlier.writeRequest('/', 'updateUserInfor', change))
  const { user } = args as typeof change
  expect(name).toBe('updateUserInfor')
  expect(user).toMatchObject({ account: 'ann', ownsTeapot: true, pets: [] })
  // Imported after the reset, to get the same module instance that `next` uses.
  const { unsentFields } = await import('../records/record')
  expect(unsentFields(user)).toEqual(['ownsTeapot', 'petz'])

  const stored = withMore.create({ account: 'ann', ownsTeapot: false, pets: ['Rex'] }) as never
  const answer = (known: string) =>
    next.writeReply('getUserInfoForDevice', stored, next.parseKnown(known))
  expect(earlier.readReply('getUserInfoForDevice', answer(earlier.knownFields))).toMatchObject({
    result: { account: 'ann' },
  })
  expect(next.readReply('getUserInfoForDevice', answer(next.knownFields))).toMatchObject({
    result: { ownsTeapot: false, pets: ['Rex'] },
  })
  // Knowing one of the two new fields selects the form with `ownsTeapot` but without `petz`, so
  // `pets` reads as its default.
  expect(next.readReply('getUserInfoForDevice', answer(`UserInfo:${known + 1}`))).toMatchObject({
    result: { ownsTeapot: false, pets: [] },
  })
})
