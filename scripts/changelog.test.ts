/*
 * Fails unless the first second-level heading of the changelog starts with the version in
 * package.json.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { version } from '../package.json'

test('the newest version is described', () => {
  const [, newest] = /^## (\S+)/m.exec(readFileSync('CHANGELOG.md', 'utf8'))!
  expect(newest).toBe(version)
})
