import { execFileSync, spawn } from 'node:child_process'
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { TestProject } from 'vitest/node'

/** Where Debian keeps the programs; others have them on the PATH. */
const debian = '/usr/lib/postgresql'

function programs() {
  const versions = existsSync(debian) ? readdirSync(debian).sort().reverse() : []
  const folders = [
    ...(process.env.PATH ?? '').split(delimiter),
    ...versions.map(version => join(debian, version, 'bin')),
  ]
  const found = folders.find(folder => existsSync(join(folder, 'initdb')))
  if (!found) throw new Error('PostgreSQL is missing. `npm test` installs it on Debian.')
  return found
}

/** It refuses to run as root, so it gets a user without any rights. */
const nobody = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {}

/** An empty PostgreSQL of its own, which nothing but this machine's programs can reach. */
export async function startPostgres() {
  const bin = programs()
  const folder = mkdtempSync(join(tmpdir(), 'postgres-'))
  if (nobody.uid) chownSync(folder, nobody.uid, nobody.gid)
  const data = join(folder, 'data')
  const options = { ...nobody, cwd: folder }
  const setUp = ['-D', data, '-U', 'study', '-A', 'trust', '-E', 'UTF8', '--locale=C', '--no-sync']
  execFileSync(join(bin, 'initdb'), setUp, { ...options, stdio: 'pipe' })
  const settings = ['-c', 'listen_addresses=', '-c', `unix_socket_directories=${folder}`]
  const server = spawn(join(bin, 'postgres'), ['-D', data, ...settings], {
    ...options,
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  await new Promise<void>((resolve, reject) => {
    let said = ''
    server.stderr.setEncoding('utf8').on('data', (text: string) => {
      said += text
      if (said.includes('ready to accept connections')) resolve()
    })
    server.once('exit', () => reject(new Error(`PostgreSQL did not start: ${said}`)))
  })
  return {
    url: `postgresql://study@/postgres?host=${folder}`,
    async stop() {
      const ended = new Promise(resolve => server.once('exit', resolve))
      server.kill('SIGINT')
      await ended
      rmSync(folder, { recursive: true })
    },
  }
}

declare module 'vitest' {
  interface ProvidedContext {
    postgres?: string
  }
}

/** One for all tests that run on PostgreSQL. */
export default async function setUp({ provide }: TestProject) {
  const { url, stop } = await startPostgres()
  provide('postgres', url)
  return stop
}
