import { afterEach, expect, test, vi } from 'vitest'
import * as editions from '../shared/editions/editions'
import type { Topic } from '../shared/records'
import { GameType } from '../shared/records/codes'
import { beginAsGuest } from '../src/core/session'
import { settings, useSettings } from '../src/core/settings'
import { loadChildTopics, loadRootTopics } from '../src/data/content/topics'
import { useDatabases } from '../src/data/sync/databases'
import { useEdition } from '../src/data/testing/edition'
import { network } from '../src/device/network'
import { prepareGame } from '../src/games/asking/prepare'
import { seeded } from '../src/games/testing/fixtures'
import { openMemoryDatabases } from '../src/storage/memory'
import { editionFolder, readFiles } from './files/files'
import { packAll } from './packing/app-files'
import { Guesser } from './testing/guesser'

/** By how many percent a trick may be right more often than chance. */
const mostPoints = 15
/** In few games, a trick can be right by luck, so a suspicious topic is played more often. */
const [fewGames, manyGames] = [10, 60]

let restore = () => {}
afterEach(() => {
  vi.restoreAllMocks()
  restore()
})

async function withCards(topics: readonly Topic[]): Promise<Topic[]> {
  const found: Topic[] = []
  for (const topic of topics) {
    const below = await loadChildTopics(topic)
    if (below.length) found.push(...(await withCards(below)))
    else if (topic.totalCardNum) found.push(topic)
  }
  return found
}

async function guess(topic: Topic, gameType: number) {
  const setting = { ...settings(), gameTypes: [gameType] }
  const guesser = new Guesser()
  for (let games = 0; games < manyGames; games++) {
    if (games === fewGames && guesser.best.points <= mostPoints) break
    guesser.play(await prepareGame({ mode: 'practice', source: 'TOPIC', topics: [topic] }, setting))
  }
  return guesser.best
}

test.each(Object.entries(editions))(
  'the answers can not be guessed in the %s edition',
  async (_, edition) => {
    restore = useEdition(edition)
    vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
    vi.spyOn(Math, 'random').mockImplementation(seeded(7))
    useSettings()
    const files = readFiles(editionFolder(edition))
    useDatabases(await openMemoryDatabases(packAll(files)))
    beginAsGuest('guest')

    const topics = await withCards(await loadRootTopics())
    expect(topics.length).toBeGreaterThan(0)
    const guessed: string[] = []
    for (const topic of topics) {
      for (const gameType of [GameType.choice, GameType.statement]) {
        const { name, points } = await guess(topic, gameType)
        if (points > mostPoints) guessed.push(`${topic.name}: ${name} (+${points.toFixed()} %)`)
      }
    }
    expect(guessed).toEqual([])
  },
)
