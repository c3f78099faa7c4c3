const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'
const valuesByLetter = new Map([...alphabet].map((letter, value) => [letter, value]))
const bitsOfLetter = 6

/** The first codes stand for a new character, which follows in 8 or 16 bits, and for the end. */
const newCharacter = [8, 16]
const end = 2

/**
 * Reads what `compressToBase64` of lz-string has written, up to so many characters. The package's own function has no
 * limit, though a few thousand letters can stand for many millions. A broken text is empty.
 */
export function unpack(packed: string, longest: number): string {
  let position = 0
  let letter = 0
  const read = (bits: number) => {
    let value = 0
    for (let bit = 0; bit < bits; bit++, position++) {
      const at = position % bitsOfLetter
      if (!at) letter = valuesByLetter.get(packed.charAt(position / bitsOfLetter)) ?? 0
      value |= ((letter >> (bitsOfLetter - 1 - at)) & 1) << bit
    }
    return value
  }

  const entries = ['', '', '']
  const parts: string[] = []
  let length = 0
  let last = ''
  while (length < longest) {
    if (position >= packed.length * bitsOfLetter) return ''
    // A code has as many bits as the largest one that is possible here.
    let code = read(last ? 32 - Math.clz32(entries.length) : 2)
    if (code === end) break
    const bits = newCharacter[code]
    if (bits) {
      code = entries.length
      entries.push(String.fromCharCode(read(bits)))
    }
    // An entry may be used before it is complete: then it ends as it begins.
    const part = entries[code] ?? (last && code === entries.length ? last + last.charAt(0) : '')
    if (!part) return ''
    if (last) entries.push(last + part.charAt(0))
    parts.push(part)
    length += part.length
    last = part
  }
  return parts.join('').slice(0, longest)
}
