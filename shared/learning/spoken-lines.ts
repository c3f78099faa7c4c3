export interface SpokenLine {
  text: string
  speaker?: 'Woman' | 'Man'
}

const speakerLine = /^(Woman|Man): /

/** The lines of a text that is read aloud. In conversations, each has a speaker, whose name isn't said. */
export const linesOf = (text: string): SpokenLine[] =>
  text
    .split('\n')
    .filter(line => line.trim())
    .map(line => {
      const speaker = speakerLine.exec(line)?.[1] as SpokenLine['speaker']
      return { text: line.replace(speakerLine, ''), speaker }
    })
