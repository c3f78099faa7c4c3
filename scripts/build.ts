/*
 * Builds the app if its sources or settings differ from those of the present build. A hash of them
 * is stored in the built folder and compared at the next run; with --if-missing, any build that
 * has this file is kept without comparing. A new build is made in .cache and then takes the old
 * one's place by renaming.
 */
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import { appFolder } from '../shared/editions/chosen.ts'
import { appSources } from './app-sources.ts'
import { progress } from './progress.ts'
import { keepReplacedParts } from './replaced-parts.ts'

const next = join('.cache/next', appFolder)
const before = join('.cache/before', appFolder)
/** Tells from which sources the folder was built. A plain `vite build` removes it. */
const versionFile = '.version'

/**
 * Matches content/ids.txt, but not content/kids.txt.
 */
const isIdList = (path: string) => /^content.*\bids\.txt$/.test(path)

const current = join(appFolder, versionFile)
const isBuilt = existsSync(current)
if (!isBuilt || !process.argv.includes('--if-missing')) {
  // Taken before the build: if a source changes meanwhile, the next run builds again.
  const version = versionOf(path => !isIdList(path))
  if (!isBuilt || readFileSync(current, 'utf8') !== withIds(version)) await replaceApp(version)
}

/** The build itself brings the lists of ids up to date. */
function withIds(version: string) {
  return `${version} ${versionOf(isIdList)}`
}

/** Builds beside the folder that running services serve, and then changes over in one step. */
async function replaceApp(version: string) {
  progress.begin()
  await build({ logLevel: 'warn', build: { outDir: next, emptyOutDir: true } })
  progress.end()
  // The lists of ids are hashed again here, since the build may have changed them. Their earlier
  // hash would cause another build next time.
  writeFileSync(join(next, versionFile), withIds(version))
  // Has to come before the renaming, while the old build is still in its place.
  keepReplacedParts(appFolder, next)
  // An interrupted run may have left this folder, and a folder can't be renamed to one that has
  // files.
  rmSync(before, { recursive: true, force: true })
  mkdirSync('.cache/before', { recursive: true })
  if (existsSync(appFolder)) renameSync(appFolder, before)
  renameSync(next, appFolder)
  rmSync(before, { recursive: true, force: true })
}

function versionOf(isPart: (path: string) => boolean) {
  const hash = createHash('sha256')
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  // Sorted, so that the order of the variables doesn't change the hash.
  hash.update(JSON.stringify([process.version, settings.sort()]))
  for (const source of readdirSync('.').sort()) {
    if (!appSources.test(source)) continue
    const isFolder = statSync(source).isDirectory()
    const inside = isFolder ? readdirSync(source, { recursive: true, encoding: 'utf8' }).sort() : []
    for (const path of [source, ...inside.map(name => join(source, name))]) {
      // The zero character separates path and contents, so that moving letters from one to the
      // other changes the hash.
      if (isPart(path) && statSync(path, { throwIfNoEntry: false })?.isFile())
        hash.update(path).update('\0').update(readFileSync(path))
    }
  }
  return hash.digest('hex')
}
