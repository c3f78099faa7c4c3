// Runs all commands of the project. It needs only Node.js, so it also works before the packages are
// installed.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

process.chdir(join(import.meta.dirname, '..'))

const commands = {
  start() {
    build()
    serve()
  },
  demo() {
    build()
    serve('server/demo.ts')
  },
  dev() {
    run('npx', ['vite', ...rest])
  },
  test() {
    run('npx', ['tsx', 'scripts/ensure-browser.ts'])
    run('npx', ['tsc', '-p', '.'])
    run('npx', ['biome', 'ci', '--colors=off', '--error-on-warnings', '.'])
    run('npx', ['tsx', 'scripts/check-imports.ts'])
    run('npx', ['vitest', 'run'])
    build()
    build('listening')
    run('npx', ['playwright', 'test'])
  },
  pictures() {
    run('npx', ['tsx', 'scripts/ensure-browser.ts'])
    build()
    run('npx', ['tsx', 'scripts/pictures.ts'])
  },
  bench() {
    run('npx', ['tsx', 'scripts/ensure-browser.ts'])
    build()
    run('npx', ['tsx', 'bench/run.ts', ...rest])
  },
}

const [name, ...rest] = process.argv.slice(2)
install()
commands[name]()

/** Builds the selected edition, or the given one. */
function build(edition = process.env.EDITION) {
  run('npx', ['vite', 'build', '--logLevel', 'warn'], { ...process.env, EDITION: edition ?? '' })
}

function run(command, args, env = process.env) {
  const { status, signal } = spawnSync(command, args, { stdio: 'inherit', env })
  if (signal || status !== 0) process.exit(status ?? 1)
}

/** Runs the service until this command is stopped, and then lets it shut down properly. */
function serve(program = 'server/main.ts') {
  const service = spawn(process.execPath, ['--import', 'tsx', program], {
    stdio: 'inherit',
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => service.kill(signal))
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
  if (!Object.entries(wanted).some(isMissing)) return
  console.log('Installing packages …')
  run('npm', ['ci', '--no-audit', '--no-fund'])
}

function packagesIn(lockFile) {
  return existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, 'utf8')).packages : {}
}
