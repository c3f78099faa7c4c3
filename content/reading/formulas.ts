/*
 * Lets MathJax convert each formula in questions, lessons and theory, and collects those that
 * fail. What remains of a text without its formulas is searched for TeX that lacks its signs. The
 * error is thrown at the end, so that it lists them all.
 */
import { isAbsolute } from 'node:path'
import { pathToFileURL } from 'node:url'
import mathjax from 'mathjax'
import { isMath } from '../../shared/basics/is-math'
import { plainText } from '../../shared/basics/plain-text'
import { tex } from '../../shared/basics/tex'
import { Mistakes } from '../files/mistakes'
import { withParts } from '../questions/question'
import type { ParsedContent } from './parse-content'
import { isGenerated, theoryFile } from './topics'

/** Throws a `SourceError` with the formulas of which learners would see the source instead. */
export async function checkFormulas({ courses, topics }: ParsedContent) {
  const mistakes = new Mistakes()
  // This has to finish before formulas can be found or converted. Without "noundefined", an
  // unknown command is an error instead of being shown by its name.
  await mathjax.init({
    loader: {
      load: ['input/tex'],
      // Node takes the drive of a Windows path for a protocol.
      require: (file: string) => import(isAbsolute(file) ? pathToFileURL(file).href : file),
    },
    tex: { ...tex, packages: { '[-]': ['noundefined'] } },
    startup: { typeset: false },
  })

  async function check(file: string, line: number, text: string) {
    let rest = text
    const found = isMath(text) ? mathjax.startup.input[0].findMath([text]) : []
    for (const { display, end, math, start } of found) {
      // Escaped signs are cut out as well, before they are skipped, so that the search below
      // doesn't meet them.
      rest = rest.replace(text.slice(start.n, end.n), '')
      if (display === null) continue
      const drawn = await mathjax.tex2mmlPromise(math)
      const [, problem] = /data-mjx-error="([^"]*)"/.exec(drawn) ?? []
      if (problem) mistakes.add(file, line, `the formula "${math}" can't be drawn: ${problem}`)
      // In "$5 and $" the formula would be "5 and ": a digit first and a blank last mean two
      // prices.
      if (/^\d.*\s$/.test(math)) mistakes.add(file, line, priceAdvice)
    }
    // Finds a command before "{" or "$", or a "$" with a command in the same word.
    const [open] = /\S*\\[a-z]+[{$]\S*|\$\S*\\[a-z]\S*/i.exec(rest) ?? []
    if (open) mistakes.add(file, line, `"${open}" needs "$" at both ends; ${priceAdvice}`)
  }

  for (const [source, { questions }] of topics) {
    if (isGenerated(source)) continue
    for (const each of withParts(questions)) {
      const { answers, explanation = '', line, text, wrong } = each
      for (const part of [text, ...answers, ...wrong, explanation]) await check(source, line, part)
    }
  }
  for (const { file, lessons } of courses) {
    // Plain text has lost its place in the markup, so the lesson's own line is named.
    for (const { line, markup } of lessons) await check(file, line, plainText(markup))
  }
  for (const [source, { theory }] of topics) {
    if (theory) await check(theoryFile(source), 1, plainText(theory))
  }
  mistakes.throwIfAny()
}

const priceAdvice = 'beside formulas, write the sign of a price as "\\$"'
