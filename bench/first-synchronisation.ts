import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { findBrowser } from '../scripts/browser'
import { openStore } from '../server/store/open-store'
import { createTables } from '../server/store/tables'
import { cardProgressId } from '../shared/learning/review'
import { CardProgress } from '../shared/records'
import { type Bench, measureOnPage } from './bench'
import { addLearner, sessionOf } from './server'
import { startService } from './start-service'

const appId = '4782475343560704'
const learner = 0
const answers = 60_000
const answersAtOnce = 20

/** Compares what years of use cost with the least that they could. */
export const firstSynchronisation: Bench = async ({ address }) => {
  const folder = mkdtempSync(join(tmpdir(), 'synchronisation-'))
  const file = join(folder, 'service.sqlite')
  await fill(file)
  const service = await startService('ours', file)
  // A private window would keep the files in another process, where each access takes a hundred times longer.
  const browser = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findBrowser(),
  })
  try {
    const synchronising = await measureOnPage<typeof import('./first-synchronisation-page')>(
      { address, browser },
      'first-synchronisation-page',
      { address: `${service.address}/`, id: String(learner), session: sessionOf(learner) },
    )
    return [{ name: 'first synchronisation of 60,000 answers', ...synchronising, aim: 2 }]
  } finally {
    await browser.close()
    service.child.kill()
    rmSync(folder, { recursive: true })
  }
}

/** The cards were answered in no order of their ids, twenty at a time. */
async function fill(file: string) {
  const store = openStore(file)
  const { cardProgress } = await createTables(store)
  await store.write(async () => {
    await addLearner(store, learner)
    for (let first = 0; first < answers; first += answersAtOnce) {
      const played = Array.from({ length: answersAtOnce }, (_, index) => answerTo(first + index))
      await cardProgress.save(played, await store.nextMark(String(learner)))
    }
  })
  await store.close()
}

function answerTo(index: number) {
  // A prime, so that each card has another number.
  const cardId = String(5_000_000_000_000_000 + ((index * 7_919) % answers))
  const userId = String(learner)
  const time = Date.UTC(2021, 0) + index * 2_600_000
  return CardProgress.create({
    id: cardProgressId(userId, appId, cardId),
    userId,
    appId,
    cardId,
    parentId: '4782475343560705',
    realParentId: String(4_900_000_000_000_000 + (index % 900)),
    boxNum: 1 + (index % 5),
    history: [0, 1, 1, 1, 0, 1],
    answerTimes: [25, 20, 15, 10, 5, 0].map(days => time - days * 86_400_000),
    gamesPlayed: [3, 6],
    lastResult: 1,
    reviewDate: time + (index % 5) * 86_400_000,
    lastUpdate: time,
  })
}
