/** Far more than any screen has. Each takes four bytes where the picture is shown. */
const mostPixels = 32 * 1000 * 1000

/** Whether a picture would fill the memory of phones, however short the file is. */
export function isTooLarge(content: Buffer) {
  // Only the file's start says how large it is, and some end before.
  const [width, height] = sizeOf(Buffer.concat([content, Buffer.alloc(32)])) ?? [0, 0]
  return width * height > mostPixels
}

function sizeOf(bytes: Buffer): readonly [width: number, height: number] | undefined {
  const start = bytes.toString('latin1', 0, 16)
  if (start.startsWith('\x89PNG')) return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
  if (start.startsWith('GIF8')) return sizeOfGif(bytes)
  if (start.startsWith('\xff\xd8')) return sizeOfJpeg(bytes)
  const size = (at: number) => bytes.readUInt16LE(at) & 0x3fff
  if (start.endsWith('WEBPVP8 ')) return [size(26), size(28)]
  if (start.endsWith('WEBPVP8X')) return [bytes.readUIntLE(24, 3) + 1, bytes.readUIntLE(27, 3) + 1]
  if (!start.endsWith('WEBPVP8L')) return undefined
  const both = bytes.readUInt32LE(21)
  return [(both & 0x3fff) + 1, ((both >> 14) & 0x3fff) + 1]
}

/** Their numbers lie between those of the segments that hold the size. */
const otherSegments = [0xc4, 0xc8, 0xcc]

/** The size stands in one of the segments before the first lines. */
function sizeOfJpeg(bytes: Buffer): readonly [width: number, height: number] | undefined {
  for (let at = 2; at >= 0 && at < bytes.length - 9; ) {
    const kind = bytes[at + 1]!
    if (bytes[at] !== 0xff) at = bytes.indexOf(0xff, at)
    else if (kind === 0xff) at++
    else if (kind >= 0xc0 && kind <= 0xcf && !otherSegments.includes(kind)) {
      return [bytes.readUInt16BE(at + 7), bytes.readUInt16BE(at + 5)]
    } else if (kind === 0xda) return undefined
    else at += kind <= 1 || (kind >= 0xd0 && kind <= 0xd9) ? 2 : 2 + bytes.readUInt16BE(at + 2)
  }
  return undefined
}

/** Browsers make room for the first image if that is larger than the file says. */
function sizeOfGif(bytes: Buffer): readonly [width: number, height: number] {
  const [width, height] = [bytes.readUInt16LE(6), bytes.readUInt16LE(8)]
  const colors = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  let at = 13 + colors(bytes[10]!)
  while (bytes[at] === 0x21) {
    at += 2
    while (bytes[at]) at += bytes[at]! + 1
    at++
  }
  if (bytes[at] !== 0x2c || at > bytes.length - 9) return [width, height]
  const end = (place: number) => bytes.readUInt16LE(at + place) + bytes.readUInt16LE(at + place + 4)
  return [Math.max(width, end(1)), Math.max(height, end(3))]
}
