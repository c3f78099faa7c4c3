type Direction = 'ltr' | 'rtl'

/** The scripts that run from right to left, such as Arabic and Hebrew, with their signs. */
export const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

const letters = {
  ltr: /(?![\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc])\p{L}/u,
  rtl: /(?=\p{L})[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/u,
} satisfies Record<Direction, RegExp>

/**
 * The direction of a text. That of its language holds if it has letters of such a script, since an English
 * question can begin with an Arabic word. Otherwise the first letter decides, as in browsers.
 */
export function directionOf(text: string, language = ''): Direction {
  const usual = /^(ar|fa|he|ur)\b/.test(language) ? 'rtl' : 'ltr'
  if (language && letters[usual].test(text)) return usual
  const first = /\p{L}/u.exec(text)?.[0] ?? ''
  return rightToLeft.test(first) ? 'rtl' : 'ltr'
}
