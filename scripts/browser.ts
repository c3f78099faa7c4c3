import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { chromium } from '@playwright/test'
import { oldest } from './oldest-browsers'

/** The names of Chromium-based browsers on the PATH. */
const names = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'msedge',
  'microsoft-edge',
  'microsoft-edge-stable',
]
const endings = process.platform === 'win32' ? ['.exe'] : ['']

const { HOME = '', LOCALAPPDATA = '', PROGRAMFILES = '' } = process.env
const oldProgramFiles = process.env['PROGRAMFILES(X86)'] ?? ''

/** The usual paths on macOS and Windows. */
const usualPlaces = [
  ...['/Applications', `${HOME}/Applications`].flatMap(folder =>
    ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
      name => `${folder}/${name}.app/Contents/MacOS/${name}`,
    ),
  ),
  ...[LOCALAPPDATA, PROGRAMFILES, oldProgramFiles]
    .filter(Boolean)
    .flatMap(folder => [
      join(folder, 'Chromium', 'Application', 'chrome.exe'),
      join(folder, 'Google', 'Chrome', 'Application', 'chrome.exe'),
      join(folder, 'Microsoft', 'Edge', 'Application', 'msedge.exe'),
    ]),
]

const onPath = () =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap(folder => names.flatMap(name => endings.map(ending => join(folder, name + ending))))

/** The browser for tests, pictures and benchmarks. Returns nothing if none is installed. */
export const findBrowser = () =>
  [...onPath(), ...usualPlaces, chromium.executablePath()].find(path => path && existsSync(path))

/**
 * The oldest Chromium in which the app must work, unpacked from a package. Returns nothing on machines that
 * can't run it.
 */
export function findOldBrowser() {
  if (process.platform !== 'linux' || process.arch !== 'x64') return undefined
  const path = resolve(`.cache/chromium-${oldest.chrome}`)
  const packedPath = 'node_modules/@sparticuz/chromium/bin/chromium.br'
  if (!existsSync(path)) {
    if (!existsSync(packedPath)) return undefined
    const packed = readFileSync(packedPath)
    // Complete before it has its name, since several tests may start at once.
    const next = `${path}-${process.pid}`
    mkdirSync('.cache', { recursive: true })
    writeFileSync(next, brotliDecompressSync(packed), { mode: 0o755 })
    renameSync(next, path)
  }
  return path
}

const run = (command: string, ...args: string[]) =>
  spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' }).status === 0

/** Installs a browser if there is none: Playwright's, or else Debian's package. */
export function ensureBrowser() {
  if (findBrowser()) return
  console.log('Installing Chromium …')
  if (run('npx', 'playwright', 'install', 'chromium') && findBrowser()) return
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', 'update', '-qq')
    run('apt-get', 'install', '-y', '-qq', '--no-install-recommends', 'chromium')
  }
  if (findBrowser()) return
  console.error('The browser tests need Chromium, Chrome or Edge. Please install one of them.')
  process.exit(1)
}
