/** Thai, Lao, Burmese, Khmer, Japanese and Chinese have no blanks between words. */
const unspaced = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u3040-\u30ff\u3400-\u9fff]/

let segmenter: Intl.Segmenter | undefined

/**
 * The words of a text with their places: what `form` matches. Without blanks, the browser's dictionary tells words
 * apart; browsers that have none take them for one.
 */
export function* findWords(
  text: string,
  form = /\S+/g,
): Generator<{ word: string; index: number }> {
  for (const { 0: word, index } of text.matchAll(form)) {
    if (!unspaced.test(word) || !('Segmenter' in Intl)) {
      yield { word, index }
      continue
    }
    segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' })
    for (const part of segmenter.segment(word)) {
      if (part.isWordLike) yield { word: part.segment, index: index + part.index }
    }
  }
}

export const wordsIn = (text: string) => [...findWords(text)].map(({ word }) => word)
