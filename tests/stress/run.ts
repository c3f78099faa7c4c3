import { browserKills } from './browser-kills'
import { fuzz } from './fuzz'
import { kills } from './kills'
import { updates } from './updates'

/** `npm run stress -- fuzz` runs only one of them. */
const all: Record<string, () => Promise<void>> = { fuzz, kills, browserKills, updates }

const wanted = process.argv.slice(2)
for (const [name, run] of Object.entries(all)) {
  if (wanted.length === 0 || wanted.includes(name)) await run()
}
