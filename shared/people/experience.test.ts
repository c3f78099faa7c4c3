/*
 * Checks that `levelForExperience` and `experienceForLevel` agree at the borders of levels.
 */
import { expect, test } from 'vitest'
import { experienceForLevel, levelForExperience } from './experience'

test('levels begin exactly where the one before ends', () => {
  // For -1000 the root is NaN, which becomes 0 and gives level 1.
  expect([-1000, -1, 0, 49, 50, 149, 150, 300].map(levelForExperience)).toEqual([
    1, 1, 1, 1, 2, 2, 3, 4,
  ])
  for (let level = 1; level < 200; level++) {
    const end = experienceForLevel(level)
    expect([levelForExperience(end - 1), levelForExperience(end)]).toEqual([level, level + 1])
  }
})
