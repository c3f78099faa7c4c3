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

/** Puts a text before the last place where the file has another one, unless it is there already. */
export function insert(file: string, added: string, before: string) {
  edit(file, text => {
    if (text.includes(added)) return text
    const at = text.lastIndexOf(before)
    if (at < 0) throw new Error(`${file} has no ${before}`)
    return text.slice(0, at) + added + text.slice(at)
  })
}

/** Changes all values that a project's file has at certain places, of which there has to be one. */
export function replace(file: string, place: RegExp, value: string) {
  edit(file, text => {
    if (!text.match(place)) throw new Error(`${file} has no ${place}`)
    return text.replace(place, value)
  })
}
