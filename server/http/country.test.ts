/*
 * Checks over real HTTP which country the service names for a caller. Two servers run for all
 * cases, and a test picks one by index: 0 was started without a country header, 1 with it. The
 * fetches come from this machine, so both servers take the caller's address from X-Forwarded-For,
 * and server 1 also believes the header.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServer } from './server'

const header = 'CF-IPCountry'
let servers: Awaited<ReturnType<typeof startServer>>[]

beforeAll(async () => {
  const settings = { port: 0, database: ':memory:', appFolder: '/nowhere' }
  servers = [await startServer(settings), await startServer({ ...settings, countryHeader: header })]
})
afterAll(async () => {
  for (const server of servers) await server.close()
})

async function countryAt(server: number, headers: Record<string, string>) {
  const response = await fetch(`${servers[server]!.address}/getcountry`, { headers })
  expect(response.status).toBe(200)
  // Phone apps call from an origin of their own.
  expect(response.headers.get('Access-Control-Allow-Origin')).toBe('*')
  return response.text()
}

test.each([
  ['14.160.1.1', 'VN'],
  ['::ffff:14.160.1.1', 'VN'],
  ['2a01:cb1d::1', 'FR'],
  // A network in Vietnam, which the table takes for an Australian one.
  ['2001:ee0:4141::1', ''],
  ['127.0.0.1', ''],
  ['192.168.1.1', ''],
  ['fd00::1', ''],
  ['nonsense', ''],
  ['', ''],
])('the address %s is in "%s"', async (address, country) => {
  expect(await countryAt(0, { 'X-Forwarded-For': address })).toBe(country)
})

test.each([
  ['fr', 'FR'],
  ['XX', ''],
  ['T1', ''],
  ['<script>', ''],
])('a proxy that names "%s" means "%s"', async (named, country) => {
  // The address alone gives VN. So an empty answer for XX shows that the header still wins when it
  // names no country: `namedCountry` returns an empty string then, which `??` keeps, and the table
  // isn't asked.
  const headers = { 'X-Forwarded-For': '14.160.1.1', [header]: named }
  expect(await countryAt(1, headers)).toBe(country)
  // Nobody has said that this header counts.
  expect(await countryAt(0, headers)).toBe('VN')
})
