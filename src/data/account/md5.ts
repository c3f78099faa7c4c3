/**
 * Computes MD5 by padding the bytes to whole blocks of 64 and stirring each block into four 32-bit
 * words of state, whose bytes are the digest. `mix` changes the state in place, so the blocks must
 * go in order.
 */
const turns = [
  [7, 12, 17, 22],
  [5, 9, 14, 20],
  [4, 11, 16, 23],
  [6, 10, 15, 21],
]
const sines = Array.from({ length: 64 }, (_, step) =>
  Math.floor(Math.abs(Math.sin(step + 1)) * 2 ** 32),
)

/** The MD5 digest of a text as 32 hexadecimal digits. */
export function md5(text: string): string {
  const words = paddedWords(new TextEncoder().encode(text))
  const state = new Uint32Array([0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476])
  for (let start = 0; start < words.length; start += 16) {
    mix(state, words.subarray(start, start + 16))
  }
  return Array.from(new Uint8Array(state.buffer), byte => byte.toString(16).padStart(2, '0')).join(
    '',
  )
}

function paddedWords(bytes: Uint8Array) {
  // Nine more bytes are needed: 0x80 and eight for the length. So 55 bytes fit into one block of
  // 64, while 56 need 128.
  const padded = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64)
  padded.set(bytes)
  padded[bytes.length] = 0x80
  const words = new Uint32Array(padded.buffer)
  words[words.length - 2] = bytes.length * 8
  return words
}

function mix(state: Uint32Array, block: Uint32Array) {
  let [a, b, c, d] = state as unknown as [number, number, number, number]
  for (let step = 0; step < 64; step++) {
    const round = step >> 4
    const [chosen, word] = [
      [(b & c) | (~b & d), step],
      [(d & b) | (~d & c), 5 * step + 1],
      [b ^ c ^ d, 3 * step + 5],
      [c ^ (b | ~d), 7 * step],
    ][round] as [number, number]
    const sum = (a + chosen + sines[step]! + block[word % 16]!) | 0
    const turn = turns[round]![step % 4]!
    a = d
    d = c
    c = b
    b = (b + ((sum << turn) | (sum >>> (32 - turn)))) | 0
  }
  // Adding to a Uint32Array wraps at 2 ** 32, as the sums of MD5 must.
  state[0]! += a
  state[1]! += b
  state[2]! += c
  state[3]! += d
}
