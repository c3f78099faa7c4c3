/*
 * Runs a local server that plays a social network: /page hands out a token, /debug_token tells
 * whose it is and for which app, and /me and the friends' pages describe the person. No tokens are
 * stored: each holds the id as plain text, as in 'token of mia', and idOf reads it back.
 */
import fastify from 'fastify'

interface Person {
  name: string
  friendIds: string[]
}

/** Stands in for a social network: its sign-in page lets everybody in as the same person. */
export async function startSocialNetwork(people: Record<string, Person>, visitor: string) {
  const settings = { appId: 'study', secret: 'known to both' }
  const server = fastify()
  const idOf = (token = '') => /^token of (\w+)$/.exec(token)?.[1] ?? ''

  server.get('/page', (request, reply) => {
    const { redirect_uri: back, state = '' } = request.query as Record<string, string>
    const answer = new URLSearchParams({ access_token: `token of ${visitor}`, state })
    return reply.redirect(`${back}#${answer}`)
  })
  let answering = Promise.resolve()
  server.get('/debug_token', async request => {
    await answering
    const { input_token: token, access_token: own } = request.query as Record<string, string>
    const id = idOf(token)
    if (own !== `${settings.appId}|${settings.secret}` || !people[id]) return { error: {} }
    // The id 'elsewhere' gives a valid token of another app, but people has to contain it to get
    // this far.
    const appId = id === 'elsewhere' ? 'another app' : settings.appId
    return { data: { is_valid: true, app_id: appId, user_id: id } }
  })
  server.get('/me', request => {
    const id = idOf((request.query as Record<string, string>).access_token)
    return { id, name: people[id]?.name, email: `${id}@example.org`, gender: 'Male' }
  })
  /** One friend a page. */
  server.get('/v2.5/:id/friends', request => {
    const { id } = request.params as { id: string }
    const { after = '0' } = request.query as Record<string, string>
    const friendIds = people[id]?.friendIds ?? []
    // after counts the friends already sent. With two friends, '0' gives the first and 'more'; '1'
    // gives the second and no next, as JSON leaves out undefined.
    const next = Number(after) + 1
    return {
      data: friendIds.slice(next - 1, next).map(id => ({ id })),
      paging: {
        cursors: { after: String(next) },
        next: next < friendIds.length ? 'more' : undefined,
      },
    }
  })
  const address = await server.listen({ host: '127.0.0.1', port: 0 })
  return {
    settings: { ...settings, address, page: `${address}/page` },
    /** Keeps all who ask waiting, until the returned function is called. */
    pause() {
      let goOn = () => {}
      // The executor runs at once, so goOn is set before pause returns. A request waits for the
      // promise that is here when it arrives.
      answering = new Promise(resolve => {
        goOn = resolve
      })
      return () => goOn()
    },
    close: () => server.close(),
  }
}
