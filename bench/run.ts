import { chromium } from '@playwright/test'
import { createServer } from 'vite'
import { findBrowser } from '../scripts/browser'
import type { Bench, Row } from './bench'
import { classroom } from './classroom'
import { data } from './data'
import { games } from './games'
import { greedy } from './greedy'
import { school } from './school'
import { service } from './server'
import { slow } from './slow'
import { start } from './start'
import { storage } from './storage'
import { streams } from './streams'
import { wire } from './wire'
import { years } from './years'

/** `npm run bench -- storage` runs only one of them. */
const benches: Record<string, Bench> = {
  start,
  storage,
  wire,
  data,
  games,
  service,
  streams,
  greedy,
  slow,
  school,
  classroom,
  years,
}

const wanted = process.argv.slice(2)
const browser = await chromium.launch({ executablePath: findBrowser() })
const server = await createServer({ logLevel: 'error', server: { hmr: false, watch: null } })
await server.listen()
try {
  const address = server.resolvedUrls!.local[0]!
  for (const [name, bench] of Object.entries(benches)) {
    if (wanted.length && !wanted.includes(name)) continue
    try {
      const rows = await bench({ browser, address })
      console.table(Object.fromEntries(rows.map(format)))
    } catch (error) {
      // The others still run.
      console.error(`${name} failed:`, error)
      process.exitCode = 1
    }
  }
} finally {
  await browser.close()
  await server.close()
}

function format({ name, baseline, ours, aim, unit = 'KB' }: Row) {
  const result = baseline ? ours / baseline : ours
  return [
    name,
    {
      baseline: baseline ? `${round(baseline)} ms` : '',
      ours: baseline ? `${round(ours)} ms` : '',
      result: round(result),
      'at most': baseline ? `${aim} ×` : `${aim} ${unit}`,
      met: result <= aim ? 'yes' : 'NO',
    },
  ]
}

function round(value: number) {
  return Number(value.toPrecision(3))
}
