import { join } from 'node:path'
import { startServer } from './server'

const { HOST = '127.0.0.1', PORT = '8080', DATA_FILE } = process.env

const { address, close } = await startServer({
  host: HOST,
  port: Number(PORT),
  file: DATA_FILE ?? join(import.meta.dirname, '../data/study.sqlite'),
}).catch(error => {
  if (error.code !== 'EADDRINUSE') throw error
  console.error(`Port ${PORT} is taken. Choose another one: PORT=${Number(PORT) + 1} npm start`)
  process.exit(1)
})
console.log(`The study app is ready at ${address}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await close()
    process.exit()
  })
}
