import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { askForSimilar, type Files } from './files'

const emojiFolder = dirname(createRequire(import.meta.url).resolve('@twemoji/svg/package.json'))

/** Converts a drawing to a data address, so that it needs no file. */
const toAddress = (svg: string) =>
  `data:image/svg+xml,${svg
    .trim()
    .replaceAll('"', "'")
    .replace(/[%#<>]|[\r\n]+/g, encodeURIComponent)}`

export const codePoints = (emoji: string) => [...emoji].map(char => char.codePointAt(0)!)

function emojiDrawing(emoji: string): string | undefined {
  const points = codePoints(emoji).map(point => point.toString(16))
  const names = [points, points.filter(point => point !== 'fe0f')].map(each => each.join('-'))
  const path = names.map(name => join(emojiFolder, `${name}.svg`)).find(existsSync)
  return path && readFileSync(path, 'utf8')
}

/** An emoji inside a drawing, written as `<image href="🚲" x="20" y="90" width="50"/>`. */
const placedEmoji = /<image href="([^"]+)" (x="[^"]+" y="[^"]+") width="([^"]+)"\/>/g

const withEmojis = (svg: string) =>
  svg.replace(placedEmoji, (given, emoji, place, size) => {
    const drawing = emojiDrawing(emoji)
    return drawing
      ? drawing.replace('<svg ', `<svg ${place} width="${size}" height="${size}" `)
      : given
  })

/** Finds a picture for the app: a file in `pictures/`, or an emoji. */
export function findPicture(files: Files, name: string) {
  const file = files.get(`pictures/${name}`)
  if (file?.startsWith('data:')) return file
  const drawing = file === undefined ? emojiDrawing(name) : withEmojis(file)
  return drawing && toAddress(drawing)
}

/**
 * The drawing for a topic, with a name for its file; nothing if there is none. Unlike the pictures of
 * questions, these are files of their own, since the home screen shows many of them.
 */
export function findDrawing(files: Files, name: string) {
  const file = files.get(`pictures/${name}`)
  if (file !== undefined) {
    return /<svg[\s>]/.test(file) ? { name, drawing: withEmojis(file) } : undefined
  }
  const drawing = emojiDrawing(name)
  const points = codePoints(name).map(point => point.toString(16))
  return drawing && { name: `${points.join('-')}.svg`, drawing }
}

/** Why a picture can't be used; nothing if it can. */
export function pictureProblem(files: Files, name: string) {
  const file = files.get(`pictures/${name}`)
  if (file === undefined) {
    if (emojiDrawing(name)) return undefined
    const question = askForSimilar(files, name, 'pictures/')
    return `the picture "${name}" is neither an emoji nor in pictures/${question}`
  }
  if (/^data:|<svg[\s>]/.test(file)) return undefined
  return `the picture "${name}" can't be read; use a JPEG, PNG, WebP or SVG file`
}
