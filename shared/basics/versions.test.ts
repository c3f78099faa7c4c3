/*
 * Versions are compared part by part as numbers: 10 exceeds 6, and a missing part counts as 0.
 */
import { expect, test } from 'vitest'
import { isNewerVersion } from './versions'

test.each([
  ['1.1.10', '1.1.6', true],
  ['1.1.6', '1.1.10', false],
  ['1.1.6', '1.1.6', false],
  ['2', '1.9.9', true],
  ['1.1', '1.1.0', false],
])('%s after %s: %s', (version, than, newer) => {
  expect(isNewerVersion(version, than)).toBe(newer)
})
