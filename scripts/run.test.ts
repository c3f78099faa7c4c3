/*
 * Checks which programs `run.mjs` starts, in which order and with which arguments, by comparing
 * the lines that they print. Each test has its own temporary folder with a copy of the script and
 * tiny packages for it to call. `run` leaves the search path empty, while `runWith` first writes
 * an npm with the given behaviour and lets the script find only that.
 */
import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'run-'))
  mkdirSync(join(folder, '.cache'))
  // The script works in the folder above its own, so this copy uses the temporary one and not the
  // project.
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
  // The process writes its own number into the lock before it imports the script. If the script
  // only asked whether that process is running, it would wait for itself until the timeout. The
  // changed arguments make it see the command `dev`.
  const start = `
    import { writeFileSync } from 'node:fs'
    writeFileSync('.cache/lock', String(process.pid))
    process.argv.splice(1, Infinity, '', 'dev')
    await import('./scripts/run.mjs')`
  expect(run('--input-type=module', '-e', start)).toBe('vite')
})

describe.skipIf(process.platform === 'win32')('an installation', () => {
  /** Runs a command with an npm that does this. */
  function runWith(npm: string) {
    mkdirSync(join(folder, 'bin'), { recursive: true })
    writeFileSync(join(folder, 'bin/npm'), `#!/bin/sh\n${npm}`, { mode: 0o755 })
    const env = { PATH: join(folder, 'bin') }
    const args = ['scripts/run.mjs', 'dev']
    // `output` has an empty first entry, then what was printed normally, then the errors, so
    // errors come last here whenever they were printed.
    const { output } = spawnSync(process.execPath, args, { cwd: folder, env, encoding: 'utf8' })
    return output.join('').trim().split('\n')
  }

  test('that was broken off is done again, once', () => {
    const lock = { packages: { 'node_modules/new': { version: '1.0.0' } } }
    writeFileSync(join(folder, 'package-lock.json'), JSON.stringify(lock))
    // What npm leaves behind may look complete.
    const leave = 'echo "$1"; /bin/cp package-lock.json node_modules/.package-lock.json;'
    // npm fails after the copy, so the versions match but `.cache/installing` remains. That alone
    // makes the second start install again. It then removes the file, and the third start goes
    // directly to `vite`.
    expect(runWith(`${leave} exit 1`)).toEqual(['Installing packages …', 'ci'])
    expect(runWith(leave)).toEqual(['Installing packages …', 'ci', 'vite'])
    expect(runWith(leave)).toEqual(['vite'])
  })

  test('that fails because of the folder’s name says so in one sentence', () => {
    const named = `${folder} (1)`
    renameSync(folder, named)
    // `afterEach` must remove the folder under its new name.
    folder = named
    // There is no `package-lock.json` here, so only this file makes the script install.
    writeFileSync(join(folder, '.cache/installing'), '')
    const [, ...said] = runWith('echo "gyp ERR! build error" >&2; echo more >&2; exit 1')
    expect(said).toEqual([expect.stringContaining('folder with ( in its path')])
  })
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
  // None of the named paths exist in the temporary folder, so `run.mjs` passes them on without
  // looking for tests in them.
  expect(run('scripts/run.mjs', 'test', ...args.split(' ')).split('\n')).toEqual(commands)
})
