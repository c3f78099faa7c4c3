/*
 * Checks which words `dictate` hides in short and long sentences, also when the given word is
 * missing.
 */
import { expect, test } from 'vitest'
import { dictate } from './dictation'

// In the fourth sentence "bird" is found in "birds" at index 7, so the six gaps start three words
// earlier, at 4, and end before index 10.
test.each([
  ['Close the door!', 'door', undefined, 'Close the door'],
  [
    'I have two brothers but only one sister.',
    'one',
    'I have --- --- --- --- --- ---',
    'two brothers but only one sister',
  ],
  [
    'If you are cold, put on the red coat, because it is snowing.',
    'coat',
    'If you are cold, --- --- --- --- --- because it is snowing.',
    'put on the red coat',
  ],
  [
    'The old man has been feeding the birds here for years.',
    'bird',
    'The old man has --- --- --- --- --- --- years.',
    'been feeding the birds here for',
  ],
  [
    'Nothing in this sentence holds what we are looking for.',
    'Apfel',
    '--- --- --- --- --- --- we are looking for.',
    'Nothing in this sentence holds what',
  ],
])('%s', (sentence, word, gapped, answer) => {
  const made = dictate(sentence, word)
  expect(made).toMatchObject({ answer, ...(gapped && { gapped }) })
  // Without the bold tags the text must equal the sentence, so no word or sign gets lost.
  expect(made.text.replace(/<\/?b>/g, '')).toBe(sentence)
})
