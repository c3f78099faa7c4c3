import type { Id } from '../records/fields'

const digits = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789$_'
const minusOne = 'P__________'
const longest = minusOne.length

const digitValues = new Int8Array(128).fill(-1)
for (let i = 0; i < digits.length; i++) digitValues[digits.charCodeAt(i)] = i

/** The base-64 form of a whole number of 64 bits, or nothing for a value that is none. */
export function longToText(value: number | Id | bigint): string | undefined {
  if (typeof value === 'bigint') return bigToText(value)
  const number = typeof value === 'string' ? smallNumber(value) : value
  if (number === -1) return minusOne
  if (Number.isSafeInteger(number) && number >= 0) return numberToText(number)
  if (typeof value === 'string')
    return /^-?\d{1,20}$/.test(value) ? bigToText(BigInt(value)) : undefined
  return Number.isInteger(value) ? bigToText(BigInt(value)) : undefined
}

/** The number of a short decimal text; NaN sends all others down the slow road. */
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
  // The lower 30 bits are taken with integer arithmetic, which is several times faster.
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

/** The value of a base-64 text: a number where that is exact, else a bigint; nothing for other text. */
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
