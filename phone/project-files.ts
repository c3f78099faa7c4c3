import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'

/** The stores require a higher number for each version. */
export function buildNumber(version: string) {
  const [major = 0, minor = 0, patch = 0] = version.split('.').map(Number)
  return (major * 100 + minor) * 100 + patch
}

export function copy(from: string, to: string) {
  mkdirSync(dirname(to), { recursive: true })
  copyFileSync(from, to)
}

export function removeFrom(folder: string, unwanted: RegExp) {
  if (!existsSync(folder)) return
  for (const path of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (unwanted.test(path)) rmSync(join(folder, path))
  }
}

export function edit(file: string, change: (text: string) => string) {
  writeFileSync(file, change(readFileSync(file, 'utf8')))
}

/** Inserts a text before the last occurrence of another one, unless it is already there. */
export function insert(file: string, added: string, before: string) {
  edit(file, text => {
    if (text.includes(added)) return text
    const at = text.lastIndexOf(before)
    if (at < 0) throw new Error(`${file} has no ${before}`)
    return text.slice(0, at) + added + text.slice(at)
  })
}

/** Replaces all matches in a project file. Throws if there are none. */
export function replace(file: string, place: RegExp, value: string) {
  edit(file, text => {
    if (!text.match(place)) throw new Error(`${file} has no ${place}`)
    return text.replace(place, value)
  })
}
