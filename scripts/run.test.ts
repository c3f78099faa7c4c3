import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'

test('a container that was stopped while it built starts again, with the same process number', () => {
  const folder = mkdtempSync(join(tmpdir(), 'run-'))
  mkdirSync(join(folder, '.cache'))
  cpSync(join(import.meta.dirname, 'run.mjs'), join(folder, 'scripts/run.mjs'))
  const start = `
    import { writeFileSync } from 'node:fs'
    writeFileSync('.cache/lock', String(process.pid))
    process.argv.splice(1, Infinity, '', 'dev')
    await import('./scripts/run.mjs')`
  const options = { cwd: folder, env: { PATH: '' }, timeout: 30_000, encoding: 'utf8' } as const
  const ended = spawnSync(process.execPath, ['--input-type=module', '-e', start], options)
  // It has come to the command, for which there is no program here.
  expect(ended.stderr).toContain("can't be run")
  rmSync(folder, { recursive: true })
})
