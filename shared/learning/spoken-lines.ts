export interface SpokenLine {
  text: string
  speaker?: 'Woman' | 'Man'
}

const speakerLine = /^(Woman|Man): /

/** Answers to choose from are no part of what the speaker says. */
const answerLine = /^[A-E]\. /

/**
 * The lines of a text that is read aloud. A speaker, whose name isn't said, goes on until the next one
 * begins.
 */
export function linesOf(text: string): SpokenLine[] {
  let speaker: SpokenLine['speaker']
  return text
    .split('\n')
    .filter(line => line.trim())
    .map(line => {
      const next = speakerLine.exec(line)?.[1] as SpokenLine['speaker']
      speaker = answerLine.test(line) ? undefined : (next ?? speaker)
      return { text: line.replace(speakerLine, ''), speaker }
    })
}
