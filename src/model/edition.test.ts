/*
 * Checks the level arithmetic, the switches that depend on an app id, the keys of the tabs and the
 * list of built-in opponents. The two level functions are tested against each other, so a change
 * to one needs the matching change to the other.
 */
import { expect, test } from 'vitest'
import {
  AppConstants,
  botAccounts,
  EditionConfig,
  experienceForLevel,
  isListeningEdition,
  isVocabularyEdition,
  levelForExperience,
} from './edition'

test('levels begin exactly where the one before ends', () => {
  // At 150 the root is 125, and (125 - 25) / 50 + 1 makes level 3. For -1000 the root is NaN,
  // which falls back to 0 and so to level 1.
  expect([-1000, -1, 0, 49, 50, 149, 150, 300].map(levelForExperience)).toEqual([
    1, 1, 1, 1, 2, 2, 3, 4,
  ])
  for (let level = 1; level < 200; level++) {
    const end = experienceForLevel(level)
    // Level 2 ends at 150, so 149 still belongs to it and 150 is already level 3.
    expect([levelForExperience(end - 1), levelForExperience(end)]).toEqual([level, level + 1])
  }
})

test('switches follow the app id', () => {
  const switches = (id: string) => [isListeningEdition(id), isVocabularyEdition(id)]
  expect(switches(EditionConfig.appId)).toEqual([false, false])
  expect(switches(AppConstants.toeicAppId)).toEqual([true, true])
  expect(switches(AppConstants.ieltsAppId)).toEqual([true, false])
})

test('each tab of a course or a lesson has a key of its own', () => {
  const { tabContentId, tabLessonsId, tabMembersId, tabDiscussionId, tabDocumentsId } = AppConstants
  const keys = [tabContentId, tabLessonsId, tabMembersId, tabDiscussionId, tabDocumentsId]
  expect(new Set(keys).size).toBe(keys.length)
})

test('there are 27 opponents, and each caller gets a map of its own', () => {
  // Emptying one map must not reach the next caller's.
  botAccounts().clear()
  expect(botAccounts().size).toBe(27)
})
