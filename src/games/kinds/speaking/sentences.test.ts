/*
 * Checks where texts are cut into sentences: times and prices stay whole, closing quotes stay with
 * their sentence, and line breaks end one.
 */
import { expect, test } from 'vitest'
import { sentencesOf } from './sentences'

test.each([
  ['Hello. How are you? Fine!', ['Hello.', 'How are you?', 'Fine!']],
  ['One. Two.', ['One.', 'Two.']],
  ['A line<br>and another.<br><br>Last', ['A line<br>', 'and another.<br><br>', 'Last']],
  ['He said: "Wait..." Then he left', ['He said:', '"Wait..."', 'Then he left']],
  ['At 7:15 it costs 3.50.', ['At 7:15 it costs 3.50.']],
  ['Il dit : « Bonjour ! » Et toi ?', ['Il dit :', '« Bonjour ! »', 'Et toi ?']],
  ['你好！她说：“我很好。”再见', ['你好！', '她说：“我很好。”', '再见']],
  ['मैं ठीक हूँ। और आप?', ['मैं ठीक हूँ।', 'और आप?']],
  ['یہ کتاب ہے۔ وہ قلم ہے۔', ['یہ کتاب ہے۔', 'وہ قلم ہے۔']],
  [' ', []],
])('%j', (text, sentences) => expect(sentencesOf(text)).toEqual(sentences))

// Neither run ends a sentence, so the text comes back whole. Without the final letter the result
// would be empty.
test.each(['.', '<'])('a long run of "%s" is read at once', sign => {
  const text = `${sign.repeat(300_000)}a`
  expect(sentencesOf(text)).toEqual([text])
})
