// Runs all commands of the project. It needs only Node.js, so it also works before the packages are
// installed.
import { execFile, spawn, spawnSync } from 'node:child_process'
import {
  accessSync,
  constants,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node.js ${process.version} is too old. Get a newer one from https://nodejs.org`)
  process.exit(1)
}

process.chdir(join(import.meta.dirname, '..'))

try {
  mkdirSync('.cache', { recursive: true })
  accessSync('.cache', constants.W_OK)
} catch ({ message }) {
  console.error(`This folder and all in it must belong to the user who runs the app: ${message}`)
  process.exit(1)
}
const lock = '.cache/lock'
/** There while packages are being installed, and after an installation that was broken off. */
const unfinished = '.cache/installing'

const commands = {
  build() {
    build()
  },
  start() {
    build()
    serve()
  },
  /** Leaves the app as it was built last, so that an update can begin with the service. */
  serve() {
    build(undefined, '--if-missing')
    serve()
  },
  demo() {
    build()
    serve('server/demo.ts')
  },
  dev() {
    runPackage('vite', rest)
  },
  format() {
    runPackage('biome', ['check', '--write', '.'])
  },
  check() {
    return runTogether([
      ['tsc', '-p', '.'],
      ['tsc', '-p', 'tsconfig.browsers.json'],
      ['biome', 'ci', '--colors=off', '--error-on-warnings', '.'],
      ['tsx', 'scripts/check-imports.ts'],
      ['tsx', 'scripts/check-templates.ts'],
    ])
  },
  async test() {
    if (rest.length) return testOnly(rest)
    runPackage('tsx', ['scripts/ensure-browser.ts'])
    await commands.check()
    runPackage('vitest', ['run'])
    build()
    build('listening')
    runPackage('playwright', ['test'])
  },
  pictures() {
    runWithApp('scripts/pictures.ts')
  },
  bench() {
    runWithApp('bench/run.ts')
  },
  stress() {
    runWithApp('tests/stress/run.ts')
  },
}

const [name, ...rest] = process.argv.slice(2)
alone(install)
await commands[name]()

/** Builds the selected edition, or the given one, unless it is built already. */
function build(edition = process.env.EDITION, ...options) {
  const env = { ...process.env, EDITION: edition ?? '' }
  alone(() => runPackage('tsx', ['scripts/build.ts', ...options], env))
}

/** Runs a program that needs the built app and a browser. */
function runWithApp(program) {
  runPackage('tsx', ['scripts/ensure-browser.ts'])
  build()
  runPackage('tsx', [program, ...rest])
}

/** Runs some files of tests. Browser tests see the app as it is now, not as it was built last. */
function testOnly(args) {
  const firstOption = args.findIndex(arg => arg.startsWith('-'))
  const end = firstOption < 0 ? args.length : firstOption
  const options = args.slice(end)
  // Playwright reads paths as patterns, in which a backslash of Windows means something else.
  const files = args.slice(0, end).map(file => file.replaceAll('\\', '/'))
  const inBrowser = files.filter(file => /^tests\b|\.spec\b/.test(file))
  const others = files.filter(file => !inBrowser.includes(file))
  if (others.length || !inBrowser.length) {
    runPackage('vitest', ['run', ...others.flatMap(testsIn), ...options])
  }
  if (!inBrowser.length) return
  runPackage('tsx', ['scripts/ensure-browser.ts'])
  build()
  if (inBrowser.some(file => /listening|^tests\/?$/.test(file))) build('listening')
  const named = options.map(option => (option === '-t' ? '-g' : option))
  runPackage('playwright', ['test', ...inBrowser, ...named])
}

/** The tests in a folder. Vitest would take its name for a part of any path, such as `src/data/content/`. */
function testsIn(path) {
  if (!existsSync(path) || !statSync(path).isDirectory()) return [path]
  const tests = readdirSync(path, { recursive: true }).filter(file => file.endsWith('.test.ts'))
  return tests.length ? tests.map(file => join(path, file).replaceAll('\\', '/')) : [path]
}

/** Runs what must not happen twice at once, when several services start together. */
function alone(work) {
  let isTold = false
  while (!takeLock()) {
    if (!isTold && existsSync(lock)) {
      isTold = true
      console.log(`Waiting for another process, which installs or builds (${lock}) …`)
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300)
  }
  const free = () => rmSync(lock, { force: true })
  process.once('exit', free)
  work()
  process.off('exit', free)
  free()
}

function takeLock() {
  const own = `${lock}-${process.pid}`
  writeFileSync(own, String(process.pid))
  try {
    linkSync(own, lock)
    return true
  } catch {
    if (isLeftOver()) rmSync(lock, { force: true })
    return false
  } finally {
    rmSync(own)
  }
}

/** Whether the process that has the lock was killed, or the machine has started again since. */
function isLeftOver() {
  try {
    if (statSync(lock).mtimeMs < Date.now() - uptime() * 1000) return true
    const holder = Number(readFileSync(lock, 'utf8'))
    // In a container, each start may have the same number.
    if (holder === process.pid) return true
    process.kill(holder, 0)
    return false
  } catch ({ code }) {
    return code === 'ESRCH'
  }
}

function run(command, args, options) {
  const { status, signal, error } = spawnSync(command, args, { stdio: 'inherit', ...options })
  if (error) console.error(`${command}, which belongs to Node.js, can't be run: ${error.message}`)
  if (signal || status !== 0) process.exit(status ?? 1)
}

/** Runs the command of a package. */
function runPackage(name, args, env = process.env) {
  run(process.execPath, [scriptOf(name), ...args], { env })
}

/** The script behind a command. Windows can't run `npx`, or the command itself, without a shell. */
function scriptOf(name) {
  const owners = { tsc: 'typescript', biome: '@biomejs/biome', playwright: '@playwright/test' }
  const folder = join('node_modules', owners[name] ?? name)
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  return join(folder, typeof bin === 'string' ? bin : bin[name])
}

/**
 * Runs commands at the same time, and shows what each has printed when it ends. Lines of an earlier one are
 * left out, since both type checks find most errors.
 */
async function runTogether(all) {
  const shown = new Set()
  const ends = all.map(
    ([name, ...args]) =>
      new Promise(resolve => {
        const command = [scriptOf(name), ...args]
        execFile(process.execPath, command, { maxBuffer: Infinity }, (error, output, mistakes) => {
          const lines = (output + mistakes).split('\n')
          process.stdout.write(lines.filter(line => !line || !shown.has(line)).join('\n'))
          for (const line of lines) shown.add(line)
          resolve(error)
        })
      }),
  )
  const errors = (await Promise.all(ends)).filter(Boolean)
  for (const { code, message } of errors) if (typeof code !== 'number') console.error(message)
  if (errors.length) process.exit(1)
}

/**
 * Runs the service until this command is stopped, and then lets it shut down properly. A service that hangs is killed,
 * so that whatever keeps this command running can start it again.
 */
function serve(program = 'server/main.ts') {
  const service = spawn(process.execPath, ['--import', 'tsx', program], {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  })
  let watching
  service.on('message', message => {
    if (message !== 'alive') return
    clearInterval(watching)
    let silent = 0
    // Counted, since a machine that was asleep would seem to have waited for hours.
    watching = setInterval(() => {
      if (++silent < 60) return
      console.error('The service has not reacted for a minute, and is ended.')
      service.kill('SIGKILL')
    }, 1000)
  })
  // Windows tells both processes of Ctrl+C. It has no signals, and would end the service at once.
  const pass = process.platform === 'win32' ? () => {} : signal => service.kill(signal)
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, pass)
  // npm runs this in a shell that doesn't forward signals. We only notice that the parent process has
  // ended.
  const { ppid } = process
  setInterval(() => process.ppid !== ppid && service.kill(), 500)
  service.on('exit', code => process.exit(code ?? 1))
}

/** Installs the packages, unless they already match the lock file. */
function install() {
  const wanted = packagesIn('package-lock.json')
  const present = packagesIn('node_modules/.package-lock.json')
  const isMissing = ([path, { version, optional, os }]) =>
    path && !optional && !os && present[path]?.version !== version
  if (!existsSync(unfinished) && !Object.entries(wanted).some(isMissing)) return
  console.log('Installing packages …')
  writeFileSync(unfinished, '')
  // After Ctrl+C, npm removes what it has installed. The prompt waits for that, and so does the next start.
  const wait = () => {}
  process.on('SIGINT', wait)
  runNpm()
  process.off('SIGINT', wait)
  rmSync(unfinished)
}

function runNpm() {
  // Hosts often set NODE_ENV=production, which would leave out what builds the app. On Windows, npm is a script for the
  // shell.
  const command = 'npm ci --include=dev --no-audit --no-fund'
  const [sign] = /[()&;'"`$|<>]/.exec(process.cwd()) ?? []
  if (!sign) return run(command, [], { shell: true })
  const stdio = ['inherit', 'inherit', 'pipe']
  const { status, stderr } = spawnSync(command, { shell: true, stdio, maxBuffer: Infinity })
  if (status === 0) return
  const advice = `A package can't be compiled in a folder with ${sign} in its path. Rename ${process.cwd()}`
  console.error(/gyp ERR/.test(stderr) ? advice : String(stderr))
  process.exit(status ?? 1)
}

function packagesIn(lockFile) {
  return existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, 'utf8')).packages : {}
}
