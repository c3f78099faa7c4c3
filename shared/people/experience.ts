/**
 * The level for a number of points. Level 1 is from 0 to 49, and each level is 50 points longer than
 * the one before.
 */
export function levelForExperience(experience: number) {
  const root = Math.sqrt(625 + 100 * experience)
  return Math.trunc(Math.trunc(root - 25 || 0) / 50) + 1
}

/** The points at which a level ends. */
export const experienceForLevel = (level: number) => 25 * level * (level + 1)
