import { existsSync, statfsSync } from 'node:fs'
import { createServer } from 'node:net'
import { dirname } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { DatabaseError } from 'pg'
import { Unavailable } from './basics/refused'
import { readSettings, SettingsError } from './basics/settings'
import { phoneApps } from './http/phone-apps'
import { startServer } from './http/server'
import { lookupsOf } from './outside/lookups'
import { outsideSources } from './outside/outside-sources'
import { pushSettings } from './outside/push'
import { socialSettings } from './outside/social-network'
import { fileOf, lockFile } from './store/data-file'
import { fileProblem, isInUse } from './store/sqlite-store'

const settings = readOrExit()
const { HOST = '127.0.0.1', PORT, DATABASE_URL, UPLOAD_FOLDER } = settings
const usualPort = 8080
const file = fileOf(settings)
const place = DATABASE_URL ? 'PostgreSQL' : existsSync(file) ? file : `${file}, which is new`
const port = PORT === undefined ? await freePort(usualPort) : Number(PORT)
/** For running requests when the service ends; apps send again what was cut off. */
const closingMs = 5000
const retryMs = 2000
/** After so long, an upgrade of the tables is probably why the start takes time. */
const usualStartMs = 10_000

const note = globalThis.setTimeout(() => {
  console.log(
    'The tables are being upgraded, here or by another process. This can take some minutes.',
  )
}, usualStartMs)
const { address, close } = await claim()
  .then(start)
  .catch(error => {
    const problem = problemOf(error)
    if (!problem) throw error
    console.error(problem)
    process.exit(1)
  })
clearTimeout(note)
if (PORT === undefined && port !== usualPort) {
  console.log(`Port ${usualPort} is taken, so this takes port ${port}.`)
}
console.log(`The data of learners are in ${place}`)
console.log(`The study app is ready at ${address}`)
// The command that started this process ends it when it hears nothing more.
setInterval(() => process.connected && process.send?.('alive', () => {}), 5000)

function readOrExit() {
  try {
    return readSettings(process.env, console.warn)
  } catch (error) {
    if (!(error instanceof SettingsError)) throw error
    console.error(error.message)
    process.exit(1)
  }
}

/** A PostgreSQL is there for several processes. */
async function claim() {
  if (!DATABASE_URL) lockFile(file)
}

/** After a restart of the machine, the database may take longer to come up. */
async function start(): ReturnType<typeof startServer> {
  try {
    return await startServer({
      host: HOST,
      port,
      database: DATABASE_URL ?? file,
      outsideSources: outsideSources(settings),
      social: socialSettings(settings),
      uploadFolder: UPLOAD_FOLDER,
      lookups: lookupsOf(settings),
      apps: phoneApps(settings),
      push: pushSettings(settings),
      newestApp: settings.APP_VERSION,
      countryHeader: settings.COUNTRY_HEADER,
    })
  } catch (error) {
    const isAway = error instanceof Unavailable && !isRefused(error)
    if (!isAway && !isInUse(error)) throw error
    if (isAway) console.error(`${error.message}. The service waits for it.`)
    await setTimeout(retryMs)
    return start()
  }
}

/** Whether the database is there, but asks for a password or has no encryption. */
function isRefused({ cause }: Unavailable) {
  return cause instanceof Error && /^SASL|SSL connections/.test(cause.message)
}

/** A plain message for problems with the settings or the machine. */
function problemOf(error: NodeJS.ErrnoException) {
  if (error.code === 'EADDRINUSE') {
    return `Port ${port} is taken. Choose another one: PORT=${port + 1} npm start`
  }
  if (error.code === 'EACCES' && error.syscall === 'listen') {
    return `Port ${port} is only for the administrator of this machine. Choose one from 1024 on.`
  }
  if (/^(EADDRNOTAVAIL|ENOTFOUND|EAI_AGAIN)$/.test(error.code ?? '')) {
    return `HOST is ${HOST}, which is not an address of this machine. 0.0.0.0 stands for all that it has.`
  }
  if (error instanceof SettingsError) return error.message
  if (error instanceof Unavailable) {
    return `DATABASE_URL does not fit the database: ${(error.cause as Error).message}`
  }
  const problem = fileProblem(error)
  if (problem) return `${problem} (${file})${hintFor(error)}`
  if (error instanceof DatabaseError) return `The database can't be used: ${error.message}`
  return error.syscall && `The service can't start: ${error.message}`
}

/** What SQLite doesn't say of the file. */
function hintFor({ code = '' }: NodeJS.ErrnoException) {
  if (/CANTOPEN|READONLY/.test(code)) {
    return '. It and its folder must belong to the user who runs the service'
  }
  const { bavail, bsize } = statfsSync(dirname(file))
  return bavail * bsize < 1024 * 1024 ? '. Its disk is full' : ''
}

let isClosing = false
// Ctrl+C sends the signal twice: from the terminal, and from the command that started this process.
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, async () => {
    if (isClosing) return
    isClosing = true
    void setTimeout(closingMs).then(() => process.exit())
    await close()
    process.exit()
  })
}

/** The first free port from this one on. */
async function freePort(first: number) {
  for (let port = first; ; port++) {
    const probe = createServer()
    const isTaken = await new Promise<boolean>(resolve => {
      // Any other problem is told when the service starts.
      probe.once('error', ({ code }: NodeJS.ErrnoException) => resolve(code === 'EADDRINUSE'))
      probe.listen(port, HOST, () => resolve(false))
    })
    await new Promise(resolve => probe.close(resolve))
    if (!isTaken) return port
  }
}
