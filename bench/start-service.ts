import { fork } from 'node:child_process'
import { join } from 'node:path'

/** Starts the service, or the plain routes for comparison, in its own process. */
export async function startService(kind: 'ours' | 'bare', file: string) {
  const child = fork(join(import.meta.dirname, 'service-process.ts'), [kind, file], {
    execArgv: [...process.execArgv, '--expose-gc'],
  })
  const address = await new Promise<string>((resolve, reject) => {
    child.once('message', message => resolve(String(message)))
    child.once('exit', () => reject(new Error(`The service "${kind}" did not start`)))
  })
  /** The memory in bytes after garbage collection. */
  const memory = () =>
    new Promise<number>(resolve => {
      child.once('message', message => resolve(Number(message)))
      child.send('memory')
    })
  return { child, address, memory }
}
