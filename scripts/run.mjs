// The one door to every command. It needs nothing but Node.js, so that a fresh clone works at once.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

process.chdir(join(import.meta.dirname, '..'))

const commands = {
  start() {
    run('npx', ['vite', 'build', '--logLevel', 'warn'])
    serve()
  },
  demo() {
    run('npx', ['vite', 'build', '--logLevel', 'warn'])
    serve('server/demo.ts')
  },
  dev() {
    run('npx', ['vite', ...rest])
  },
  test() {
    findChromium()
    findPostgres()
    run('npx', ['tsc', '-p', '.'])
    run('npx', ['biome', 'ci', '--colors=off', '--error-on-warnings', '.'])
    run('npx', ['tsx', 'scripts/check-imports.ts'])
    run('npx', ['vitest', 'run'])
    run('npx', ['vite', 'build', '--logLevel', 'warn'])
    run('npx', ['playwright', 'test'])
  },
  pictures() {
    findChromium()
    run('npx', ['vite', 'build', '--logLevel', 'warn'])
    run('npx', ['tsx', 'scripts/pictures.ts'])
  },
  bench() {
    findChromium()
    findPostgres()
    run('npx', ['vite', 'build', '--logLevel', 'warn'])
    run('npx', ['tsx', 'bench/run.ts', ...rest])
  },
}

const [name, ...rest] = process.argv.slice(2)
install()
commands[name]()

function run(command, args) {
  const { status, signal } = spawnSync(command, args, { stdio: 'inherit' })
  if (signal || status !== 0) process.exit(status ?? 1)
}

/** Runs the service until somebody stops this command, and lets it end in its own time. */
function serve(program = 'server/main.ts') {
  const service = spawn(process.execPath, ['--import', 'tsx', program], {
    stdio: 'inherit',
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => service.kill(signal))
  // npm runs this in a shell that doesn't pass signals on; all that we see is that it has gone.
  const { ppid } = process
  setInterval(() => process.ppid !== ppid && service.kill(), 500)
  service.on('exit', code => process.exit(code ?? 1))
}

/** Installs the packages unless what lies there is what the lock file names. */
function install() {
  const wanted = packagesIn('package-lock.json')
  const present = packagesIn('node_modules/.package-lock.json')
  const isMissing = ([path, { version, optional, os }]) =>
    path && !optional && !os && present[path]?.version !== version
  if (!Object.entries(wanted).some(isMissing)) return
  console.log('Installing packages …')
  run('npm', ['ci', '--no-audit', '--no-fund'])
}

function packagesIn(lockFile) {
  return existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, 'utf8')).packages : {}
}

/** The browser tests use the system's Chromium. */
function findChromium() {
  if (!onPath('chromium')) installSystem('chromium', 'The browser tests need Chromium')
}

/** The tests of the service run on SQLite and on a PostgreSQL of their own. */
function findPostgres() {
  if (onPath('initdb') || existsSync('/usr/lib/postgresql')) return
  installSystem('postgresql', 'The tests of the service need PostgreSQL')
}

/** On Debian it is installed when we may do so. */
function installSystem(program, problem) {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) {
    console.error(`${problem}. Please install it, so that its programs are on the PATH.`)
    process.exit(1)
  }
  console.log(`Installing ${program} …`)
  run('apt-get', ['update', '-qq'])
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', program])
}

function onPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, program)))
}
