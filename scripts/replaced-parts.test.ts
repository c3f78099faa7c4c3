/*
 * Replaces a build five times in a temporary folder, with a given time instead of real waiting,
 * and checks which parts each new build then has.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { keepReplacedParts } from './replaced-parts'

test('parts stay for a week after they were replaced, however old they are', () => {
  const folder = mkdtempSync(join(tmpdir(), 'parts-'))
  const dayMs = 86_400_000
  const start = Date.now()
  // Doesn't exist, so the first call finds no parts to keep.
  let current = join(folder, 'none')
  /** Replaces the build after so many days, and returns the parts that are there then. */
  const replace = (day: number, ...parts: string[]) => {
    const next = join(folder, `built on day ${day}`)
    mkdirSync(join(next, 'assets'), { recursive: true })
    for (const part of parts) {
      const path = join(next, 'assets', part)
      writeFileSync(path, part)
      // Dates of 1970 show that a file's own age doesn't count.
      utimesSync(path, 0, 0)
    }
    keepReplacedParts(current, next, start + day * dayMs)
    current = next
    return readdirSync(join(next, 'assets')).sort()
  }
  expect(replace(0, 'a1.js', 'b1.js')).toEqual(['a1.js', 'b1.js'])
  expect(replace(30, 'a2.js', 'b1.js')).toEqual(['a1.js', 'a2.js', 'b1.js'])
  expect(replace(36, 'a3.js', 'b1.js')).toEqual(['a1.js', 'a2.js', 'a3.js', 'b1.js'])
  // `a1.js` was replaced on day 30, eight days ago, and goes. `a2.js` was replaced on day 36 and
  // stays.
  expect(replace(38, 'a4.js')).toEqual(['a2.js', 'a3.js', 'a4.js', 'b1.js'])
  // `a4.js` is 52 days old but replaced only now, so its week begins here.
  expect(replace(90, 'a5.js')).toEqual(['a4.js', 'a5.js'])
  rmSync(folder, { recursive: true })
})
