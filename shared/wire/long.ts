import type { Id } from '../records/fields'

const digits = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789$_'
const minusOne = 'P__________'
const longest = minusOne.length

const digitValues = new Int8Array(128).fill(-1)
for (let i = 0; i < digits.length; i++) digitValues[digits.charCodeAt(i)] = i

/** Converts a 64-bit integer to base 64. Returns nothing if the value isn't one. */
export function longToText(value: number | Id | bigint): string | undefined {
  if (typeof value === 'bigint') return bigToText(value)
  const number = typeof value === 'string' ? smallNumber(value) : value
  if (number === -1) return minusOne
  if (Number.isSafeInteger(number) && number >= 0) return numberToText(number)
  if (typeof value === 'string')
    return /^-?\d{1,20}$/.test(value) ? bigToText(BigInt(value)) : undefined
  return Number.isInteger(value) ? bigToText(BigInt(value)) : undefined
}

/** Converts short ids to numbers, which is faster. NaN means that a bigint is needed. */
function smallNumber(text: Id) {
  const { length } = text
  if (text === '-1') return -1
  if (length === 0 || length > 16) return Number.NaN
  let number = 0
  for (let i = 0; i < length; i++) {
    const digit = text.charCodeAt(i) - 48
    if (digit < 0 || digit > 9) return Number.NaN
    number = number * 10 + digit
  }
  return number
}

function numberToText(number: number) {
  let text = ''
  // The lower 30 bits use integer arithmetic, which is several times faster.
  if (number >= 2 ** 30) {
    let low = number % 2 ** 30
    for (let i = 0; i < 5; i++) {
      text = digits[low & 63] + text
      low >>= 6
    }
    number = Math.floor(number / 2 ** 30)
  }
  do {
    text = digits[number & 63] + text
    number >>>= 6
  } while (number > 0)
  return text
}

function bigToText(value: bigint) {
  if (BigInt.asIntN(64, value) !== value) return undefined
  let rest = BigInt.asUintN(64, value)
  let text = ''
  do {
    text = digits[Number(rest & 63n)] + text
    rest >>= 6n
  } while (rest > 0n)
  return text
}

/** Converts base 64 to a number, or to a bigint if a number isn't exact. Returns nothing for invalid text. */
export function textToLong(text: string): number | bigint | undefined {
  if (text === minusOne) return -1
  const { length } = text
  if (length === 0 || length > longest) return undefined
  let number = 0
  for (let i = 0; i < length; i++) {
    const digit = digitValues[text.charCodeAt(i)] ?? -1
    if (digit < 0) return undefined
    number = number * 64 + digit
  }
  return number <= Number.MAX_SAFE_INTEGER ? number : textToBig(text)
}

function textToBig(text: string) {
  let value = 0n
  for (const character of text) value = value * 64n + BigInt(digits.indexOf(character))
  return value < 2n ** 64n ? BigInt.asIntN(64, value) : undefined
}
