import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { type Files, sameLetters, textIn } from '../files/files'
import { Mistakes } from '../files/mistakes'
import { idFile, type ListedItem, readIds, writeIds } from '../ids/id-list'
import { keepIds } from '../ids/keep-ids'
import { itemsOf } from './items'
import { parseContent } from './parse-content'

const git = (folder: string, args: readonly string[], input?: string) =>
  execFileSync('git', args, {
    cwd: folder,
    input,
    maxBuffer: 2 ** 30,
    stdio: ['pipe', 'pipe', 'ignore'],
  })

const linesOf = (output: Buffer) => output.toString().split('\n').filter(Boolean)

/**
 * Puts the published ids before those in the list beside the content, which may have been written for a
 * draft. If that list was deleted, the content begins anew, and the next list has none of them.
 */
export function withPublishedIds(files: Files, folder: string): Files {
  const listed = files.get(idFile) ?? ''
  const published = publishedIds(folder)
  const kept = published.filter(({ id }) => listed.includes(id))
  return kept.length > published.length / 2
    ? new Map([...files, [idFile, writeIds(published) + listed]])
    : files
}

/**
 * The ids as they were published with the last commit. If the list of ids wasn't committed with every
 * change, the commits since then are gone through. Without git there are none.
 */
export function publishedIds(folder: string): readonly ListedItem[] {
  try {
    return versionsSince(folder).reduce<readonly ListedItem[]>((before, files, index) => {
      const known = index ? before : readIds(files.get(idFile) ?? '')
      return keepIds(itemsOf(parseContent(files, new Mistakes())), known).listed
    }, [])
  } catch {
    return []
  }
}

/** The texts of the content in the commit with the latest list of ids, and in all later ones. */
function versionsSince(folder: string): Files[] {
  const own = ['--first-parent', '--']
  const [listed] = linesOf(git(folder, ['log', '-1', '--format=%H', ...own, idFile]))
  const later = () =>
    linesOf(git(folder, ['rev-list', '--reverse', `${listed}..HEAD`, ...own, '.']))
  const versions = (listed ? [listed, ...later()] : ['HEAD']).map(commit =>
    linesOf(git(folder, ['-c', 'core.quotePath=false', 'ls-tree', '-r', commit])).flatMap(line => {
      const [, hash = '', path = ''] = /^\S+ blob (\S+)\t(.+\.(?:txt|md))$/.exec(line) ?? []
      return path ? [{ hash, path: sameLetters(path) }] : []
    }),
  )
  const texts = readBlobs(folder, [...new Set(versions.flat().map(({ hash }) => hash))])
  return versions.map(files => new Map(files.map(({ hash, path }) => [path, texts.get(hash)!])))
}

/** Git answers with a line such as `1f2e… blob 120`, the content and a line break for each hash. */
function readBlobs(folder: string, hashes: readonly string[]) {
  const output = git(folder, ['cat-file', '--batch'], hashes.join('\n'))
  const texts = new Map<string, string>()
  let at = 0
  for (const hash of hashes) {
    const start = output.indexOf('\n', at) + 1
    const end = start + Number(output.toString('utf8', at, start).split(' ')[2])
    texts.set(hash, textIn(output.subarray(start, end)))
    at = end + 1
  }
  return texts
}

/**
 * Whether somebody edits the content here. Elsewhere, such as on a server, a changed list of ids would
 * get in the way of the next `git pull`.
 */
export function isEdited(folder: string) {
  try {
    return git(folder, ['status', '--porcelain', '--', '.']).length > 0
  } catch (error) {
    const hasNoGit = (error as NodeJS.ErrnoException).code === 'ENOENT'
    return hasNoGit || !existsSync('.git')
  }
}
