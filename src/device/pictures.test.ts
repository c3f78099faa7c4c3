/*
 * Checks that `copiedPicture` returns nothing for an empty or a refused clipboard.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { copiedPicture } from './pictures'

afterEach(() => vi.unstubAllGlobals())

test('a clipboard that the learner doesn’t open has no picture, as an empty one', async () => {
  const read = vi.fn()
  vi.stubGlobal('navigator', { clipboard: { read } })
  read.mockResolvedValueOnce([])
  expect(await copiedPicture()).toBeUndefined()
  // The name decides: an error with another name would be thrown again.
  read.mockRejectedValueOnce(new DOMException('Read permission denied.', 'NotAllowedError'))
  expect(await copiedPicture()).toBeUndefined()
})
