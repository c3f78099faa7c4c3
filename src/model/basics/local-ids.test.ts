/*
 * Feeds set times to the id maker, whose last id is shared state of its module.
 */
import { expect, test } from 'vitest'
import { newLocalId } from './local-ids'

test('ids made in the same millisecond differ, also when the clock goes back', () => {
  const now = Date.now() + 1000
  const ids = [now, now, now - 500, now + 5].map(newLocalId)
  // The earlier time now - 500 gives now + 2, one above the last id.
  expect(ids).toEqual([now, now + 1, now + 2, now + 5].map(String))
})
