/*
 * Checks which speaker each line of a read-aloud text gets, and that the speaker's name is cut
 * off.
 */
import { expect, test } from 'vitest'
import { linesOf } from './spoken-lines'

test('a speaker goes on until the next one begins, but does not say the answers', () => {
  const speakersIn = (text: string) => linesOf(text).map(({ speaker }) => speaker)
  expect(speakersIn('Man: Good evening.\nPlease listen.\nWoman: Yes?')).toEqual([
    'Man',
    'Man',
    'Woman',
  ])
  // An answer line also ends the speaker's turn.
  expect(speakersIn('Man: Who is it?\nA. Me.\nB. Now.')).toEqual(['Man', undefined, undefined])
  expect(linesOf('Man: Who is it?')[0]!.text).toBe('Who is it?')
})
