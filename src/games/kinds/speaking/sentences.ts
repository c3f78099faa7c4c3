import { stops, wideStops } from '../../../../shared/basics/sentence-ends'

/**
 * The end of a sentence: punctuation with closing quotes or brackets, or a line break. A long run of
 * punctuation is only tried from its beginning, since the time would grow with the square of its length.
 */
const end = new RegExp(
  `((?:(?<![${stops}:])[${stops}:]+["'”’)]*(?:\\s?»)?(?=\\s|<|$))|[${wideStops}]+[”’」』）]*|<br\\s*/?>)`,
  'i',
)

/** Splits a text into sentences, including their punctuation and tags. */
export function sentencesOf(markup: string): string[] {
  const pieces = markup.split(end)
  const sentences: string[] = []
  for (let start = 0; start < pieces.length; start += 2) {
    const sentence = `${pieces[start]}${pieces[start + 1] ?? ''}`.trim()
    // Parts without words, such as empty lines, are added to the sentence before.
    if (/[\p{L}\p{N}]/u.test(sentence.replace(/<[^<>]*>/g, ''))) sentences.push(sentence)
    else if (sentences.length) sentences.push(`${sentences.pop()}${sentence}`)
  }
  return sentences
}
