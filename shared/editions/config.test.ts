/*
 * Holds one test, which expects false for the general edition and true for the listening one.
 */
import { expect, test } from 'vitest'
import { isListeningEdition } from './config'
import { general } from './general'
import { listening } from './listening'

test('some apps also ask by sound', () => {
  expect([general.appId, listening.appId].map(isListeningEdition)).toEqual([false, true])
})
