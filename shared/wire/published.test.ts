/*
 * Compares the layout of the declared records, except those whose signature is `deviceOnly`, with
 * stored checksums. `formsOf` gives the field lists a record has had, and each one is reduced to a
 * checksum under its own name. The other tests use small sample records to pin down how added
 * fields change signatures, and how the header of known fields is written and parsed.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { allRecords } from '../records/all'
import { flag, int, text } from '../records/fields'
import { deviceOnly, fromFields, type RecordType, record, simpleName } from '../records/record'
import { crc32, describeKnown, formsOf, layoutOf, parseKnown } from './types'

/**
 * The checksum of the fields of each published record, and one more for each field that was added since,
 * as in "News + source".
 */
const published: Readonly<Record<string, number>> = JSON.parse(
  readFileSync(new URL('published.json', import.meta.url), 'utf8'),
)

/**
 * The index of a form is the number of added fields in it: 0 gives the plain name, the others end
 * with their newest field.
 */
const checksums = (type: RecordType) =>
  formsOf(type).map(({ fields }, known) => {
    const name = known ? `${simpleName(type)} + ${fields.at(-1)![0]}` : simpleName(type)
    return [name, crc32(layoutOf({ ...type, fields }))]
  })

test('published records keep their fields: new ones go to the end of `later`, and into published.json', () => {
  const declared = allRecords.filter(({ signature }) => signature !== deviceOnly)
  expect(Object.fromEntries(declared.flatMap(checksums))).toEqual(published)
})

test('each added field gives a record one more signature, and the earlier ones stay', () => {
  const signatures = (type: RecordType) => formsOf(type).map(({ signature }) => signature)
  const one = signatures(record('News', 7, { id: int() }, { later: { seen: int() } }))
  const two = signatures(record('News', 7, { id: int() }, { later: { seen: int(), by: text() } }))
  expect(one[0]).toBe('News/7')
  expect(two.slice(0, 2)).toEqual(one)
  const others = [
    record('News', 7, { id: int() }, { later: { seen: flag() } }),
    record('News', fromFields, { id: int() }),
    record('News', fromFields, { id: flag() }),
  ].map(type => signatures(type).at(-1))
  // Three forms of `two` and one signature from each other record. `seen` as a flag must differ
  // from `seen` as an int.
  expect(new Set([...two, ...others]).size).toBe(6)
})

test('an app says how many of the added fields it knows', () => {
  const news = record('a.News', 7, { id: int() }, { later: { seen: int(), by: text() } })
  const header = describeKnown([news, record('a.Card', 8, { id: int() })])
  // Card has no added fields, so it isn't listed.
  expect(header).toBe('News:2')
  expect(parseKnown(header).get('News')).toBe(2)
  expect(parseKnown('News:-4,Card:x,,').get('News')).toBe(0)
})
