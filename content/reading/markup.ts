import type { Files } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import { findPicture, pictureProblem } from '../files/pictures'
import { flatFormula } from '../questions/rules'

const picture = /(<img [^>]*src=")([^"]+)/g

/** Includes the pictures in the HTML, so that they are visible offline. */
export const embedPictures = (markup: string, files: Files) =>
  markup.replace(picture, (_match, before, name) => before + findPicture(files, name))

/** Checks the pictures and formulas in HTML that begins in this line. */
export function checkMarkup(
  file: string,
  { line, markup }: { line: number; markup: string },
  files: Files,
  mistakes: Mistakes,
) {
  const pictures = [...markup.matchAll(picture)].map(([, , name = '']) =>
    pictureProblem(files, name),
  )
  const formulas = [...markup.matchAll(/\$[^$]+\$/g)].map(([formula]) => flatFormula(formula))
  for (const problem of [...pictures, ...formulas]) if (problem) mistakes.add(file, line, problem)
}
