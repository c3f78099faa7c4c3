/*
 * Follows the imports from the app's entry files to every source they reach, and expects
 * appSources to match the first part of each path, such as 'src'.
 */
import { expect, test } from 'vitest'
import { appSources } from './app-sources'
import { importsOf } from './imports'

test('the app is built again after a change of any file that it is made of', () => {
  const files = new Set([
    'src/start/main.ts',
    'content/pack.ts',
    'scripts/build.ts',
    'vite.config.ts',
  ])
  // Those that are added here are visited too.
  for (const file of files) {
    for (const other of importsOf(file)) if (/\.(ts|json)$/.test(other)) files.add(other)
  }
  expect([...files].filter(file => !appSources.test(file.split('/')[0]!))).toEqual([])
})
