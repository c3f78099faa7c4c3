/** Bit positions, counted from 0. */
const initial = Array.from({ length: 64 }, (_, bit) => {
  const row = bit >> 3
  // Bit 0 comes from position 57, bit 1 from 49, and bit 32, the first of row 4, from 56.
  return (row < 4 ? 57 + 2 * row : 48 + 2 * row) - 8 * (bit & 7)
})
/**
 * The inverse of the initial order: initial[0] is 57, so final[57] is 0.
 */
const final = initial.map((_, bit) => initial.indexOf(bit))
/**
 * Six bits for each S-box, overlapping with their neighbours: 31 0 1 2 3 4, then 3 4 5 6 7 8.
 */
const expansion = Array.from(
  { length: 48 },
  (_, bit) => (4 * Math.floor(bit / 6) + (bit % 6) + 31) % 32,
)
const permutation = positions(
  '16 7 20 21 29 12 28 17 1 15 23 26 5 18 31 10 2 8 24 14 32 27 3 9 19 13 30 6 22 11 4 25',
)
const firstChoice = positions(
  `57 49 41 33 25 17 9 1 58 50 42 34 26 18 10 2 59 51 43 35 27 19 11 3 60 52 44 36
  63 55 47 39 31 23 15 7 62 54 46 38 30 22 14 6 61 53 45 37 29 21 13 5 28 20 12 4`,
)
const secondChoice = positions(
  `14 17 11 24 1 5 3 28 15 6 21 10 23 19 12 4 26 8 16 7 27 20 13 2
  41 52 31 37 47 55 30 40 51 45 33 48 44 49 39 56 34 53 46 42 50 36 29 32`,
)
/**
 * One entry per round. They add up to 28, the length of a half, so the last round has the halves
 * back in their first position.
 */
const shifts = [1, 1, 2, 2, 2, 2, 2, 2, 1, 2, 2, 2, 2, 2, 2, 1]

/** Each S-box has four rows of sixteen values, one hexadecimal digit per value. */
const boxes = [
  'e4d12fb83a6c59070f74e2d1a6cb953841e8d62bfc973a50fc8249175b3ea06d',
  'f18e6b34972dc05a3d47f28ec01a69b50e7ba4d158c6932fd8a13f42b67c05e9',
  'a09e63f51dc7b428d709346a285ecbf1d6498f30b12c5ae71ad069874fe3b52c',
  '7de3069a1285bc4fd8b56f03472c1ae9a690cb7df13e52843f06a1d8945bc72e',
  '2c417ab6853fd0e9eb2c47d150fa3986421bad78f9c5630eb8c71e2d6f09a453',
  'c1af92680d34e75baf427c9561de0b389ef528c3704a1db6432c95fabe17608d',
  '4b2ef08d3c975a61d0b7491ae35c2f8614bdc37eaf6805926bd814a7950fe23c',
  'd2846fb1a93e50c71fd8a374c56b0e927b419ce206adf35821e74a8dfc90356b',
]

type Bits = readonly number[]

/** Encrypts with DES, block by block; the last block is padded. */
export function encryptDes(text: Uint8Array, key: Uint8Array): Uint8Array {
  // From 1 to 8, never 0: five bytes get three bytes of value 3, and eight bytes get a whole block
  // of eights.
  const padding = 8 - (text.length % 8)
  const padded = new Uint8Array(text.length + padding).fill(padding)
  padded.set(text)
  const keys = roundKeys(toBits(key.subarray(0, 8)))
  for (let start = 0; start < padded.length; start += 8) {
    padded.set(toBytes(encryptBlock(toBits(padded.subarray(start, start + 8)), keys)), start)
  }
  return padded
}

function encryptBlock(block: Bits, keys: readonly Bits[]): Bits {
  const mixed = pick(block, initial)
  let [left, right] = [mixed.slice(0, 32), mixed.slice(32)]
  // Both new halves are computed from the old ones before either is assigned.
  for (const key of keys) [left, right] = [right, xor(left, scramble(right, key))]
  // The halves are joined in swapped order, which undoes the swap of the last round.
  return pick([...right, ...left], final)
}

function scramble(half: Bits, key: Bits): Bits {
  const input = xor(pick(half, expansion), key)
  const output = boxes.flatMap((box, index) => {
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = input.slice(6 * index)
    // The outer bits a and f choose the row, the inner four the column. For 011011 that is row 1,
    // column 13, index 29, which in the first box holds 5, so the output is 0101.
    const value = Number.parseInt(box[32 * a + 16 * f + 8 * b + 4 * c + 2 * d + e]!, 16)
    return [value >> 3, (value >> 2) & 1, (value >> 1) & 1, value & 1]
  })
  return pick(output, permutation)
}

function roundKeys(key: Bits): Bits[] {
  const chosen = pick(key, firstChoice)
  let [left, right] = [chosen.slice(0, 28), chosen.slice(28)]
  return shifts.map(shift => {
    // The halves keep their rotation from one round to the next, so the keys must be made in
    // order.
    left = [...left.slice(shift), ...left.slice(0, shift)]
    right = [...right.slice(shift), ...right.slice(0, shift)]
    return pick([...left, ...right], secondChoice)
  })
}

function positions(text: string) {
  // The tables count from 1, the code from 0.
  return text.split(/\s+/).map(position => Number(position) - 1)
}

/**
 * The result is as long as the list of places, so the same function can reorder, repeat or drop
 * bits.
 */
const pick = (bits: Bits, places: readonly number[]): number[] => places.map(place => bits[place]!)
const xor = (a: Bits, b: Bits): number[] => a.map((bit, index) => bit ^ b[index]!)
const toBits = (bytes: Uint8Array): number[] =>
  [...bytes].flatMap(byte => Array.from({ length: 8 }, (_, bit) => (byte >> (7 - bit)) & 1))
/**
 * The highest bit comes first, as in toBits.
 */
const toBytes = (bits: Bits) =>
  Array.from({ length: bits.length / 8 }, (_, index) =>
    Number.parseInt(bits.slice(8 * index, 8 * index + 8).join(''), 2),
  )
