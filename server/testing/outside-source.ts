/*
 * Runs a small HTTP server on this machine that answers like a service with card sets. The first
 * part of the path picks the answer: authorize sends the browser back with a code, oauth trades
 * that code for a token, and users, search or a set's id return JSON. The token decides whether
 * mia's private set is among the answers.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

const sets = [
  { id: 1, title: 'Tides', created_by: 'mia', term_count: 2, isPrivate: false },
  { id: 2, title: 'My secret list', created_by: 'mia', term_count: 1, isPrivate: true },
  { id: 3, title: 'Nothing inside', created_by: 'mia', term_count: 0, isPrivate: false },
]
/** Somebody who has collected sets for years. */
const setsOfTom = Array.from({ length: 120 }, (_, index) => ({ id: 100 + index, title: 'Words' }))
/**
 * The term_count of a set cuts this list: set 1 gets both terms, set 2 the first and set 3 none.
 */
const terms = [
  { term: 'ebb <b>', definition: 'falling', image: { url: 'javascript:alert(1)' } },
  { term: 'flood', definition: 'rising', image: { url: 'https://example.org/flood.png' } },
]

/** Stands in for another service with card sets. Its sign-in page lets everybody in at once. */
export async function startOutsideSource() {
  const server = createServer((request, response) => {
    const url = new URL(request.url!, 'http://outside')
    const mayAll = request.headers.authorization === 'Bearer token of mia'
    const seen = sets.filter(({ isPrivate }) => mayAll || !isPrivate)
    const answer = (value: unknown) => response.end(JSON.stringify(value))
    // The path starts with a slash, so its first part is empty: /users/mia gives '', 'users' and
    // 'mia'.
    const [, kind, id] = url.pathname.split('/')
    if (kind === 'authorize') {
      const back = new URL(url.searchParams.get('back')!)
      back.search = String(
        new URLSearchParams({ code: 'abc', state: url.searchParams.get('state') ?? '' }),
      )
      return response.writeHead(302, { Location: String(back) }).end()
    }
    if (kind === 'oauth') {
      let body = ''
      request.on('data', piece => {
        body += piece
      })
      request.on('end', () =>
        body.includes('code=abc')
          ? answer({ access_token: 'token of mia' })
          : response.writeHead(400).end(),
      )
      return
    }
    if (kind === 'users') return answer({ mia: seen, tom: setsOfTom }[id!] ?? [])
    if (kind === 'search') {
      // Only the first word counts, and its case matters: 'Tides now' finds the first set, 'tides'
      // finds nothing.
      const [word = ''] = url.searchParams.get('q')!.split(' ')
      return answer({ sets: seen.filter(({ title }) => title.includes(word)) })
    }
    // Without the token a private set gives 404, just like an id that doesn't exist.
    const set = seen.find(each => String(each.id) === id)
    if (set) answer({ ...set, terms: terms.slice(0, set.term_count) })
    else response.writeHead(404).end()
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    settings: { QUIZLET_URL: address, QUIZLET_SIGN_IN: `${address}/authorize/` },
    close: () => new Promise(resolve => server.close(resolve)),
  }
}
