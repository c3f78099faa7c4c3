import { join } from 'node:path'
import { startServer } from './server'
import { fileProblem } from './store'

const { HOST = '127.0.0.1', PORT = '8080', DATA_FILE } = process.env
const file = DATA_FILE ?? join(import.meta.dirname, '../data/study.sqlite')
/** Whoever is still sending then has to send again. */
const patienceMs = 5000

const { address, close } = await startServer({ host: HOST, port: Number(PORT), file }).catch(
  error => {
    const problem = problemOf(error)
    if (!problem) throw error
    console.error(problem)
    process.exit(1)
  },
)
console.log(`The study app is ready at ${address}`)

/** For what whoever runs the service can mend. */
function problemOf(error: NodeJS.ErrnoException) {
  if (error.code === 'EADDRINUSE') {
    return `Port ${PORT} is taken. Choose another one: PORT=${Number(PORT) + 1} npm start`
  }
  if (error.code === 'ERR_SOCKET_BAD_PORT') return `There is no port ${PORT}.`
  const problem = fileProblem(error)
  if (problem) return `${problem} (${file})`
  return error.syscall && `The service can't start: ${error.message}`
}

let isClosing = false
// The keys Ctrl and C reach this process twice: from the terminal, and from the command that started it.
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, async () => {
    if (isClosing) return
    isClosing = true
    setTimeout(() => process.exit(), patienceMs)
    await close()
    process.exit()
  })
}
