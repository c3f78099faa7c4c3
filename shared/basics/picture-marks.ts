// A picture in a card's text is its path between two marks. Learners have such texts, so the marks never change.

export const markPicture = (path: string) => `@PS@${path}@PE@`

export const hasPicture = (text: string) => text.includes('@PS@')

/**
 * Puts something else in place of each picture. One without an end is matched as a whole and kept, since looking for the
 * end again from each beginning would take very long.
 */
export const replacePictures = (text: string, replacement: (path: string) => string) =>
  text.replace(/@PS@(.*?)(@PE@|$)/gs, (whole, path: string, end: string) =>
    end ? replacement(path) : whole,
  )

/** The path of the picture with which the text begins, if there is one, and the rest of the text. */
export function splitPicture(text: string): [path: string, rest: string] {
  const [, path = '', rest = text] = /^@PS@(.*?)@PE@(.*)$/s.exec(text) ?? []
  return [path, rest]
}
