import sharp from 'sharp'
import { addressOf, bytesOf, type Files, isPhotograph } from './files'

/** In pixels: a phone shows pictures across its width, with two or three pixels for each dot. */
const longestSide = 1000
/** In bytes. Smaller files are left as they are, unless their sides are too long. */
const smallFile = 150 * 1024

/**
 * Makes photographs small enough for the app's database, and large drawings too. A picture that can't be
 * read becomes an empty file, which is reported where it is used.
 */
export async function shrinkPhotographs(files: Files): Promise<Files> {
  const shrunk = new Map(files)
  for (const [path, content] of files) {
    const isLargeDrawing = /^pictures\/.*\.svg$/i.test(path) && content.length > smallFile
    const small = isPhotograph(path)
      ? shrink(bytesOf(content))
      : isLargeDrawing && drawSmaller(Buffer.from(content))
    if (small) shrunk.set(path, await small.catch(() => ''))
  }
  return shrunk
}

/** Drawings with that much detail are larger than a photograph of them. */
async function drawSmaller(drawing: Buffer) {
  const { width, height } = await sharp(drawing, { unlimited: true }).metadata()
  const density = Math.min(Math.max((72 * longestSide) / Math.max(width, height), 1), 2400)
  return shrink(await sharp(drawing, { density, unlimited: true }).png().toBuffer())
}

async function shrink(bytes: Buffer) {
  // Reading all of it also finds files that are cut off.
  const picture = sharp(bytes, { failOn: 'truncated' })
  const { format, width, height, orientation = 1 } = await picture.metadata()
  const isShown = ['png', 'jpeg', 'webp'].includes(format) && orientation === 1
  const small = await picture
    .autoOrient()
    .resize({ width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true })
    .webp({ quality: 80 })
    .toBuffer()
  const isSmall = Math.max(width, height) <= longestSide && bytes.length <= smallFile
  const isBest = isShown && isSmall && bytes.length <= small.length
  return isBest ? addressOf(`image/${format}`, bytes) : addressOf('image/webp', small)
}
