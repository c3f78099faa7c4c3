/*
 * Checks that a running service picks up a newly built app by itself. It builds small databases in
 * a temporary folder, moves the app away and builds it again, asking for the content after each
 * step.
 */
import { mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, expect, test, vi } from 'vitest'
import { News } from '../../shared/records'
import { followContent } from './content'

afterEach(() => vi.useRealTimers())

test('the content of a new build is found while the service runs', () => {
  // Only Date is faked, as the interval between checks is measured with Date.now().
  vi.useFakeTimers({ toFake: ['Date'] })
  const folder = mkdtempSync(join(tmpdir(), 'content-'))
  const app = join(folder, 'app')
  const build = (name: string, ...tables: string[]) => {
    mkdirSync(join(app, 'content'), { recursive: true })
    const file = new Database(join(app, `content/${name}.sqlite`))
    // Opening the content creates an index on Card(parentId), so each build needs that table.
    for (const table of ['Card(parentId)', ...tables]) file.exec(`CREATE TABLE ${table}`)
    file.close()
  }
  build('vek_1')
  const content = followContent(app)
  const hasNews = () => {
    // Longer than the interval between checks, so the next call looks at the folder again.
    vi.advanceTimersByTime(60_000)
    return content().has(News)
  }
  expect(hasNews()).toBe(false)
  const before = content()
  renameSync(app, join(folder, 'before'))
  // With the folder gone there is no version to compare, and the earlier content stays in use.
  expect(hasNews()).toBe(false)
  build('vek_2', 'News(id)')
  expect(hasNews()).toBe(true)
  // Content already handed out keeps its own database.
  expect(before.has(News)).toBe(false)
  // The service is updated before the app is built, whose tables may lack new columns until then.
  expect(content().select(News, 'true')).toEqual([])
  rmSync(folder, { recursive: true })
})
