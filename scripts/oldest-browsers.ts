/**
 * The oldest browsers that can store the learner's data, since earlier ones have no private files, or no modules in
 * workers. `tsconfig.browsers.json` describes what they know. The Android version is the first that gets such a
 * browser. The tests get Chromium from the package `@sparticuz/chromium`, which has the same version.
 */
export const oldest = { chrome: 109, safari: 16.4, firefox: 114, androidLevel: 24 } as const

export const buildTargets = [
  `chrome${oldest.chrome}`,
  `safari${oldest.safari}`,
  // Needs other prefixes in style sheets than Safari on a Mac.
  `ios${oldest.safari}`,
  `firefox${oldest.firefox}`,
]
