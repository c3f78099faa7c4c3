/** Where a sentence ends: at its last sign with what closes it, or at the end of a line. */
const end = /((?:[.?!:]+["'”’)]*(?=\s|<|$))|<br\s*\/?>)/i

/** The sentences of a text, each with its signs and tags. */
export function sentencesOf(markup: string): string[] {
  const pieces = markup.split(end)
  const sentences: string[] = []
  for (let start = 0; start < pieces.length; start += 2) {
    const sentence = `${pieces[start]}${pieces[start + 1] ?? ''}`.trim()
    // What has no words, such as an empty line, stays with the sentence before it.
    if (/[\p{L}\p{N}]/u.test(sentence.replace(/<[^>]*>/g, ''))) sentences.push(sentence)
    else if (sentences.length) sentences.push(`${sentences.pop()}${sentence}`)
  }
  return sentences
}
