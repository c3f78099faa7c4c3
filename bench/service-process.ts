import Database from 'better-sqlite3'
import fastify from 'fastify'
import { startServer } from '../server/http/server'
import { openStore } from '../server/store/open-store'
import { createTables } from '../server/store/tables'

// Starts one of the two servers in its own process: service-process.ts <ours|bare> <file>
const [kind, file = ''] = process.argv.slice(2)
const address = kind === 'ours' ? await startOurs() : await startBare()
process.send?.(address)

async function startOurs() {
  return (await startServer({ port: 0, database: file })).address
}

/** Routes that only run the service's SQL statements for the same call. */
async function startBare() {
  const { cardProgress } = await createTables(openStore(file))
  const database = new Database(file)
  database.pragma('synchronous = FULL')
  const account = database.prepare(
    'SELECT Account.* FROM Session JOIN Account ON Account.id = userId WHERE Session.id = ?',
  )
  const mark = database.prepare('SELECT mark FROM OwnerClock WHERE owner = ?')
  const nextMark = database.prepare(
    'INSERT INTO OwnerClock VALUES(?, ?) ON CONFLICT(owner) DO UPDATE SET mark = max(OwnerClock.mark + 1, excluded.mark) RETURNING mark',
  )
  const insertion = database.prepare(cardProgress.insertion)
  const changes = database.prepare(`${cardProgress.selection}userId = ? AND mark > ? AND appId = ?`)
  const server = fastify()

  const save = database.transaction((session: string, rows: (string | number)[][]) => {
    const { id } = account.get(session) as { id: string }
    const next = nextMark.get(id, Date.now()) as { mark: number }
    for (const row of rows) insertion.run(...row, next.mark)
  })
  server.post('/save', ({ headers, body }) => {
    save.immediate(String(headers['x-session']), body as (string | number)[][])
    return 'OK'
  })
  server.post('/changes', ({ headers, body }) => {
    const { id } = account.get(String(headers['x-session'])) as { id: string }
    return { mark: mark.get(id), rows: changes.all(...(body as (string | number)[])) }
  })
  return server.listen({ host: '127.0.0.1', port: 0 })
}
process.on('message', () => {
  globalThis.gc?.()
  process.send?.(process.memoryUsage().rss)
})
// Ends with the benchmark, even if that has failed.
process.once('disconnect', () => process.exit())
