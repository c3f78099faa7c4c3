import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Files } from './files'

const emojiFolder = dirname(createRequire(import.meta.url).resolve('@twemoji/svg/package.json'))

/** A drawing as an address that carries it, so that it shows without a network or a file. */
const toAddress = (svg: string) =>
  `data:image/svg+xml,${svg
    .trim()
    .replaceAll('"', "'")
    .replace(/[%#<>]|[\r\n]+/g, encodeURIComponent)}`

export const codePoints = (emoji: string) => [...emoji].map(char => char.codePointAt(0)!)

function emojiPicture(emoji: string): string | undefined {
  const points = codePoints(emoji).map(point => point.toString(16))
  const names = [points, points.filter(point => point !== 'fe0f')].map(each => each.join('-'))
  const path = names.map(name => join(emojiFolder, `${name}.svg`)).find(existsSync)
  return path && toAddress(readFileSync(path, 'utf8'))
}

/** The picture that a question names: a file of `pictures/`, or an emoji. */
export function findPicture(files: Files, name: string) {
  const svg = files.get(`pictures/${name}`)
  return svg === undefined ? emojiPicture(name) : toAddress(svg)
}
