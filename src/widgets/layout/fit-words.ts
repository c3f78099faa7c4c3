import { css } from 'lit'
import { findWords } from '../../../shared/basics/find-words'

/**
 * Headings that get smaller where their longest word wouldn't fit into the container, since words are
 * hard to read when they are broken. Set `style=${longestWord(heading)}`, `--largest` to the usual size, and
 * `--smallest` where 0.7rem is too large.
 */
export const fitWords = css`
  .fits {
    font-size: clamp(var(--smallest, 0.7rem), 145cqi / var(--longest), var(--largest));
  }
`

/** Lets a line break after a slash, but not after a hyphen, so that large text keeps its words. */
export const breakable = (text: string) => text.replaceAll('/', '/\u200b').replaceAll('-', '\u2011')

/** In letters. Their accents and vowel signs take no room of their own. */
export const longestIn = (texts: readonly string[]) =>
  Math.max(
    ...texts
      .flatMap(text => [...findWords(text, /[^\s-]+/g)])
      .map(({ word }) => word.replace(/\p{M}/gu, '').length),
    1,
  )

export const longestWord = (text = '') => `--longest: ${longestIn([text])}`
