import fastify from 'fastify'
import { startServer } from '../server/server'
import { Store } from '../server/store'
import { createTables } from '../server/tables'

// One of the two servers that are compared, in a process of its own: service-process.ts <ours|bare> <file>
const [kind, file = ''] = process.argv.slice(2)
const address = kind === 'ours' ? await startOurs() : await startBare()
process.send?.(address)

async function startOurs() {
  return (await startServer({ port: 0, file, appFolder: '/nowhere' })).address
}

/** Routes that only run the statements which the service runs for the same call. */
async function startBare() {
  const store = new Store(file)
  const { cardProgress } = createTables(store)
  const server = fastify()
  const session = `SELECT Account.* FROM Session JOIN Account ON Account.id = userId WHERE Session.id = ?`
  const insertion = store.prepare(cardProgress.insertion)
  const changes = store.prepare(`${cardProgress.selection}userId = ? AND mark > ? AND appId = ?`)

  server.post('/save', ({ headers, body }) =>
    store.write(() => {
      store.first(session, String(headers['x-session']))
      const mark = store.nextMark()
      for (const row of body as (string | number)[][]) insertion.run(...row, mark)
      return 'OK'
    }),
  )
  server.post('/changes', ({ headers, body }) => {
    store.first(session, String(headers['x-session']))
    return { mark: store.mark(), rows: changes.all(...(body as (string | number)[])) }
  })
  return server.listen({ host: '127.0.0.1', port: 0 })
}
// Ends with the bench, also one that failed.
process.once('disconnect', () => process.exit())
