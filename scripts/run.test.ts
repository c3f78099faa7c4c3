import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'run-'))
  mkdirSync(join(folder, '.cache'))
  cpSync(join(import.meta.dirname, 'run.mjs'), join(folder, 'scripts/run.mjs'))
  for (const [name, owner] of [['tsx'], ['vite'], ['vitest'], ['playwright', '@playwright/test']]) {
    const place = join(folder, 'node_modules', owner ?? name!)
    mkdirSync(place, { recursive: true })
    writeFileSync(join(place, 'package.json'), '{ "bin": "show.cjs" }')
    const edition = "process.env.EDITION || ''"
    const shown = `['${name}', ...process.argv.slice(2), ${edition}].join(' ').trim()`
    writeFileSync(join(place, 'show.cjs'), `console.log(${shown})`)
  }
})

afterEach(() => rmSync(folder, { recursive: true }))

/** Runs the commands with packages that only show how they are called. */
const run = (...args: string[]) =>
  spawnSync(process.execPath, args, {
    cwd: folder,
    env: { PATH: '' },
    timeout: 30_000,
    encoding: 'utf8',
  }).stdout.trim()

test('a container that was stopped while it built starts again, with the same process number', () => {
  const start = `
    import { writeFileSync } from 'node:fs'
    writeFileSync('.cache/lock', String(process.pid))
    process.argv.splice(1, Infinity, '', 'dev')
    await import('./scripts/run.mjs')`
  expect(run('--input-type=module', '-e', start)).toBe('vite')
})

test.each([
  ['src/core/time-ago.test.ts', ['vitest run src/core/time-ago.test.ts']],
  ['server/methods -t mark', ['vitest run server/methods -t mark']],
  ['-t mark', ['vitest run -t mark']],
  [
    'tests/home.spec.ts:12 -t button',
    [
      'tsx scripts/ensure-browser.ts',
      'tsx scripts/build.ts',
      'playwright test tests/home.spec.ts:12 -g button',
    ],
  ],
  [
    'src tests\\listening.spec.ts',
    [
      'vitest run src',
      'tsx scripts/ensure-browser.ts',
      'tsx scripts/build.ts',
      'tsx scripts/build.ts listening',
      'playwright test tests/listening.spec.ts',
    ],
  ],
])('npm test -- %s', (args, commands) => {
  expect(run('scripts/run.mjs', 'test', ...args.split(' ')).split('\n')).toEqual(commands)
})
