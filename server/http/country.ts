import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import ipaddr from 'ipaddr.js'
import { type CountryResponse, Reader } from 'mmdb-lib'
import { forAnyOrigin, log } from './http'

const tableFile = '@ip-location-db/geo-whois-asn-country-mmdb/geo-whois-asn-country.mmdb'

/** Tells in which country an address is. */
type Table = Reader<CountryResponse & { country_code: string }>
let table: Promise<Table | undefined> | undefined

/**
 * Tells the app in which country the learner probably is, as a code such as "VN", or nothing. `header` is where a proxy
 * on the same machine names it. Nothing is stored, and nobody else is asked.
 */
export function tellCountry(server: FastifyInstance, header?: string) {
  server.get('/getcountry', async (request, reply) => {
    const country = namedCountry(request, header) ?? (await countryOf(request.ip))
    return reply
      .headers({ ...forAnyOrigin, 'Cache-Control': 'no-store' })
      .type('text/plain')
      .send(country ?? '')
  })
}

/** The country that the proxy names; empty if it knows none. */
function namedCountry({ headers, socket }: FastifyRequest, header?: string) {
  const named = header && headers[header.toLowerCase()]
  if (named === undefined || rangeOf(socket.remoteAddress) !== 'loopback') return undefined
  // Proxies write XX or ZZ for an unknown country, and T1 for an anonymous network.
  return /^(?!XX|ZZ)[A-Z]{2}$/.exec(String(named).trim().toUpperCase())?.[0] ?? ''
}

async function countryOf(address: string) {
  if (rangeOf(address) !== 'unicast') return undefined
  table ??= openTable()
  const plain = ipaddr.process(address).toString()
  const country = (await table)?.get(plain)?.country_code
  // The table counts many Asian networks in this range as Australian, since their registry is there.
  return country === 'AU' && plain.startsWith('2001:') ? undefined : country
}

/** Opened for the first learner who needs it, since it takes 8 MB of memory. */
async function openTable(): Promise<Table | undefined> {
  try {
    return new Reader(await readFile(createRequire(import.meta.url).resolve(tableFile)))
  } catch (error) {
    log(error)
    return undefined
  }
}

/** Such as "loopback" or "private". Addresses of the internet are "unicast". */
const rangeOf = (address = '') =>
  ipaddr.isValid(address) ? ipaddr.process(address).range() : undefined
