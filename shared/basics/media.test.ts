/*
 * Checks the addresses of media and the markup for pictures.
 */
import { expect, test } from 'vitest'
import { mediaAddress, withPictures } from './media'

test.each([
  ['pic/a.png', '/media/pic/a.png'],
  ['/pic/a.png', '/media/pic/a.png'],
  [`uploads/${'0a'.repeat(20)}.jpg`, `/uploads/${'0a'.repeat(20)}.jpg`],
  ['https://example.org/a.png', 'https://example.org/a.png'],
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
  ['/storage/multimedia/images/a.png', '/storage/multimedia/images/a.png'],
])('the address of %s', (path, address) => {
  expect(mediaAddress(path)).toBe(address)
})

test('pictures in a text become markup, lone marks stay as they are', () => {
  expect(withPictures('@PS@a.png@PE@ Cat @PS@b.png@PE@')).toBe(
    '<img src="/media/a.png" alt=""> Cat <img src="/media/b.png" alt="">',
  )
  expect(withPictures('@PS@a.png')).toBe('@PS@a.png')
})
