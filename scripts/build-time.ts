import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { appSources } from './app-sources.ts'

/**
 * The date and time that a build shows, in UTC: that of the last commit that changed the app. So all builds of a commit
 * are the same, and a commit that only changes something else is no update. Without a repository, it is the present time.
 */
export function buildTime(folder = '.') {
  const sources = readdirSync(folder).filter(name => appSources.test(name))
  const log = ['log', '-1', '--format=%ct', '--', ...sources]
  const seconds = Number(spawnSync('git', log, { cwd: folder, encoding: 'utf8' }).stdout)
  const time = new Date(seconds ? seconds * 1000 : Date.now())
  return time.toISOString().slice(0, 19).replace('T', '/')
}
