/*
 * Empties one caller's map and checks that the next is still full.
 */
import { expect, test } from 'vitest'
import { botAccounts } from './bots'

test('there are 27 opponents, and each caller gets a map of its own', () => {
  botAccounts().clear()
  expect(botAccounts().size).toBe(27)
})
