/*
 * Relays TCP data between a client and a service, pairing each accepted socket with one to the
 * service and copying each direction separately. All connections share the cut state and the
 * delay, so a change also reaches those already open.
 */
import { connect, createServer, type Socket } from 'node:net'

/** A proxy that simulates a broken connection: it closes open connections and refuses new ones. */
export async function startProxy(address: string) {
  const { hostname, port } = new URL(address)
  const sockets = new Set<Socket>()
  let isCut = false
  let delayMs = 0
  const pass = (from: Socket, to: Socket) => {
    // The delay is read for each chunk. A chunk that falls due after its target was destroyed is
    // dropped.
    from.on('data', data => void setTimeout(() => to.destroyed || to.write(data), delayMs))
    from.on('close', () => setTimeout(() => to.destroy(), delayMs))
    // Without a listener, a socket error would end the whole process; the close event that follows
    // does the cleanup.
    from.on('error', () => {})
  }
  const server = createServer(socket => {
    if (isCut) return socket.resetAndDestroy()
    const service = connect(Number(port), hostname)
    for (const each of [socket, service]) {
      sockets.add(each)
      each.on('close', () => sockets.delete(each))
    }
    pass(socket, service)
    pass(service, socket)
  })
  await new Promise<void>(done => server.listen(0, 'localhost', done))
  const cut = () => {
    isCut = true
    for (const socket of sockets) socket.resetAndDestroy()
  }
  return {
    address: `http://localhost:${(server.address() as { port: number }).port}`,
    cut,
    mend() {
      isCut = false
    },
    /** Delays all data in both directions. */
    slowDown(ms: number) {
      delayMs = ms
    },
    close() {
      // Closing a server only stops new connections and waits for open ones, so these are cut
      // first.
      cut()
      server.close()
    },
  }
}
