import { expect, test } from 'vitest'
import { botAccounts, experienceForLevel, isListeningEdition, levelForExperience } from './config'
import { general } from './general'
import { listening } from './listening'

test('levels begin exactly where the one before ends', () => {
  expect([-1000, -1, 0, 49, 50, 149, 150, 300].map(levelForExperience)).toEqual([
    1, 1, 1, 1, 2, 2, 3, 4,
  ])
  for (let level = 1; level < 200; level++) {
    const end = experienceForLevel(level)
    expect([levelForExperience(end - 1), levelForExperience(end)]).toEqual([level, level + 1])
  }
})

test('some apps also ask by sound', () => {
  expect([general.appId, listening.appId].map(isListeningEdition)).toEqual([false, true])
})

test('there are 27 opponents, and each caller gets a map of its own', () => {
  botAccounts().clear()
  expect(botAccounts().size).toBe(27)
})
