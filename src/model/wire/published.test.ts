/*
 * Guards the wire signatures of records. The first test compares a checksum of each published
 * record's fields with the stored list, and the second checks how signatures follow from fields.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { allRecords } from '../records'
import { flag, int } from '../records/fields'
import { deviceOnly, fromFields, record, simpleName } from '../records/record'
import { crc32, layoutOf, numberOf } from './types'

/** The checksum of the fields for each published signature. */
const published: Readonly<Record<string, number>> = JSON.parse(
  readFileSync(new URL('published.json', import.meta.url), 'utf8'),
)

test('published records keep their fields: others go into `later`, new records say `fromFields`', () => {
  const declared = allRecords.filter(({ signature }) => signature > deviceOnly)
  const fields = declared.map(type => {
    const later = Object.keys(type.options.later ?? {})
    // Later fields are left out, so adding one keeps the checksum, while renaming, reordering or
    // retyping an older field changes it.
    const first = type.fields.filter(([name]) => !later.includes(name))
    return [simpleName(type), crc32(layoutOf({ ...type, fields: first }))]
  })
  // The names must match too, so a record with a published number but no entry in the list fails.
  expect(Object.fromEntries(fields)).toEqual(published)
})

test('what comes later changes the signature, and new records have one of their own', () => {
  const signatures = [
    record('News', 7, { id: int() }),
    record('News', 7, { id: int() }, { later: { seen: int() } }),
    record('News', 7, { id: int() }, { later: { seen: flag() } }),
    record('News', fromFields, { id: int() }),
    record('News', fromFields, { id: flag() }),
  ].map(numberOf)
  // Without later fields the given number is used as it is; the other four are checksums over the
  // layout.
  expect(signatures[0]).toBe(7)
  expect(new Set(signatures).size).toBe(signatures.length)
})
