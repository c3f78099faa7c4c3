import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Device } from '../server/testing/device'
import type { Bench, Row } from './bench'
import { kinds } from './greedy-client'
import { startService } from './start-service'

/** The longest time that others have to wait while one client sends as many requests as it can. */
export const greedy: Bench = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'greedy-'))
  const rows: Row[] = []
  try {
    for (const [index, kind] of kinds.entries()) {
      const service = await startService('ours', join(folder, `${index}.sqlite`))
      const ours = await longestWait(service.address, kind)
      rows.push({ name: `longest wait beside ${kind}`, ours, aim: 1, unit: 's' })
      service.child.kill()
    }
  } finally {
    rmSync(folder, { recursive: true })
  }
  return rows
}

/** In seconds. The greedy client has its own process and address. */
async function longestWait(address: string, kind: string) {
  const calm = new Device(address)
  const elsewhere = { 'X-Forwarded-For': '192.0.2.1' }
  await calm.signUp('calm-carl')
  const client = fork(join(import.meta.dirname, 'greedy-client.ts'), [kind, address])
  await once(client, 'message')
  let answers: number | undefined
  client.once('message', count => {
    answers = Number(count)
  })
  const waits: number[] = []
  while (answers === undefined) {
    const start = performance.now()
    await calm.call('updateCardProgress', { records: [calm.progress('7')] }, elsewhere)
    waits.push(performance.now() - start)
  }
  console.log(`${kind}: ${answers} answers, and ${waits.length} for somebody else`)
  return Math.max(...waits) / 1000
}
