import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'

/** Pages that are open during an update still load their parts. */
const keptMs = 7 * 86_400_000

/** When each part was replaced that isn't of the build itself. */
const listFile = '.replaced.json'

/** Copies the parts of replaced builds into the next one, until a week after they were replaced. */
export function keepReplacedParts(current: string, next: string, now = Date.now()) {
  const parts = join(current, 'assets')
  if (!existsSync(parts)) return
  const list = join(current, listFile)
  const before: Record<string, number> = existsSync(list)
    ? JSON.parse(readFileSync(list, 'utf8'))
    : {}
  const kept: Record<string, number> = {}
  mkdirSync(join(next, 'assets'), { recursive: true })
  for (const name of readdirSync(parts)) {
    const target = join(next, 'assets', name)
    const replacedAt = before[name] ?? now
    if (existsSync(target) || now - replacedAt >= keptMs) continue
    copyFileSync(join(parts, name), target)
    kept[name] = replacedAt
  }
  writeFileSync(join(next, listFile), JSON.stringify(kept))
}
