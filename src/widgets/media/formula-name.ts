import { text } from '../../../shared/texts'

/** What isn't shown, or only repeats the formula in another form. */
const silent = /^(annotation.*|mphantom|mspace)$/

/** Signs such as those of a sum, a prime or a charge have no power, and are none. */
const isNumber = (part: string) => /[\p{L}\p{N})]$/u.test(part)

/** More than one letter or number stays together. */
const grouped = (part: string) => (/\s/.test(part) ? `(${part})` : part)

/**
 * Says a formula, given in MathML, in one line: "F = m over a". What readers see by its place is said in words, since
 * many voices leave out signs such as "/", "²" or "⋅". The other signs stay, which screen readers know in each language.
 */
export function formulaName(node: Element): string {
  const { children, localName: kind, textContent } = node
  if (silent.test(kind)) return ''
  if (textContent === '⋅') return text('formulaTimes')
  // Without signs that nobody sees, such as the one between a function and its argument.
  if (!children.length) return textContent!.replace(/\p{Cf}/gu, '').trim()
  const parts = [...children].map(formulaName)
  const [base = '', first = ''] = parts
  const line = parts.filter(Boolean).join(kind === 'mtable' ? '; ' : kind === 'mtr' ? ', ' : ' ')
  switch (kind) {
    case 'mfrac':
      return text('formulaFraction', grouped(base), grouped(first))
    case 'mroot':
      return text('formulaRoot', first, grouped(base))
    case 'msqrt':
      return text('formulaSquareRoot', grouped(line))
    case 'msub':
      return `${base} ${grouped(first)}`
    case 'msubsup':
    case 'msup': {
      const power = parts.at(-1)!
      const whole = parts.slice(0, -1).join(' ')
      if (!isNumber(base) || !isNumber(power)) return `${whole} ${power.replace('∘', '°')}`
      return power === '2'
        ? text('formulaSquare', whole)
        : text('formulaPower', whole, grouped(power))
    }
    default:
      return line
  }
}
