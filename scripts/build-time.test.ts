/*
 * Checks the build time in a temporary folder, first without a repository and then with two
 * commits, of which only the first touches the app.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { buildTime } from './build-time'

test('a build shows when the app was changed last, or else the present time', () => {
  const folder = mkdtempSync(join(tmpdir(), 'build-time-'))
  // Sets the committer's date, since that is the one buildTime reads.
  const git = (time: string, ...words: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ann', '-c', 'user.email=ann@b.org', ...words], {
      cwd: folder,
      env: { ...process.env, GIT_COMMITTER_DATE: time },
    })
  const change = (name: string, time: string) => {
    mkdirSync(join(folder, name), { recursive: true })
    writeFileSync(join(folder, name, 'file.ts'), time)
    git(time, 'add', '.')
    git(time, 'commit', '-qm', name)
  }
  const now = new Date().toISOString().slice(0, 10)
  // Only the day is compared, as the seconds go on.
  expect(buildTime(folder)).toMatch(new RegExp(`^${now}/\\d\\d:\\d\\d:\\d\\d$`))

  git('', 'init', '-q')
  change('src', '2026-03-04T23:06:07-0200')
  change('server', '2026-05-06T07:08:09Z')
  // 23:06:07 at two hours behind UTC is 01:06:07 on the next day. The later commit doesn't count,
  // since it only changes server.
  expect(buildTime(folder)).toBe('2026-03-05/01:06:07')
  rmSync(folder, { recursive: true })
})
