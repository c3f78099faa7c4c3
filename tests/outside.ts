import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

const png =
  'iVBORw0KGgoAAAANSUhEUgAAACgAAAAeCAIAAADRv8uKAAAAKElEQVR42u3NMQ0AAAwDoEqv9MnoDhJ+knZDLBaLxWKxWCwWi8V/4wN4o7A9iZEFWAAAAABJRU5ErkJggg=='

/**
 * Replaces external services: translates a word by reversing it, finds two pages of pictures, and has
 * one advertisement.
 */
export async function startOthers() {
  // Answers by path: a word asked with the target "de" and the text "abc" becomes "de: cba". The
  // search has four pictures from start 1, one from start 11 and none from elsewhere. Other paths
  // get the same small image, except /gone.png, which stands for a dead link among the results.
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url!, 'http://localhost')
    // Taken from the request, since the port is not known before the server listens.
    const origin = `http://${request.headers.host}`
    if (pathname === '/translate') {
      // Spreading splits the text by code points, so characters outside the basic plane survive
      // the reversal.
      const translatedText = `${searchParams.get('target')}: ${[...searchParams.get('q')!].reverse().join('')}`
      return response.end(JSON.stringify({ data: { translations: [{ translatedText }] } }))
    }
    if (pathname === '/find') {
      const start = Number(searchParams.get('start') ?? 1)
      const names = start === 1 ? ['a', 'gone', 'b', 'c'] : start === 11 ? ['d'] : []
      const items = names.map(name => ({ link: `${origin}/${name}.png` }))
      return response.end(JSON.stringify({ items }))
    }
    if (pathname === '/getads') {
      const data = { banner: 'below', full: 'between' }
      return response.end(JSON.stringify([{ provider: 1, percent: 100, data }]))
    }
    response.writeHead(pathname === '/gone.png' ? 404 : 200, { 'Content-Type': 'image/png' })
    response.end(pathname === '/gone.png' ? '' : Buffer.from(png, 'base64'))
  })
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  await new Promise<void>(done => server.listen(0, 'localhost', done))
  const address = `http://localhost:${(server.address() as AddressInfo).port}`
  return {
    lookups: {
      translation: { address: `${address}/translate`, key: '' },
      pictures: { address: `${address}/find`, key: '', engine: '' },
      ads: { address },
    },
    close: () => server.close(),
  }
}
