/*
 * Lets simple tricks guess at the content, and fails if one is right clearly more often than
 * chance. The first test packs an edition into databases in memory, plays offline games on its
 * topics and collects those that can be guessed. The second applies the tricks directly to
 * questions whose answers are read aloud. Both compare their findings with an empty list, so a
 * failure names them all at once.
 */
import { setImmediate } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { comparedWords } from '../shared/basics/likeness'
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
import { gainOf, type Trick, tricks } from './questions/tricks'
import { readContent } from './reading/content'
import { Guesser } from './testing/guesser'

/** By how many percent a trick may be right more often than chance. */
const mostPoints = 15
/** In few games, a trick can be right by luck, so a suspicious topic is played more often. */
const [fewGames, moreGames, manyGames] = [10, 60, 240]

let restore = () => {}
afterEach(() => {
  vi.restoreAllMocks()
  restore()
})

/**
 * Goes down to the topics without children. A topic that has children is replaced by what is found
 * below it, and a childless one without cards is left out.
 */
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
  // A copy with a single game type, so that each type is measured on its own and the shared
  // settings stay unchanged.
  const setting = { ...settings(), gameTypes: [gameType] }
  const guesser = new Guesser()
  for (let games = 0; games < manyGames; games++) {
    // A topic ends after 10, 60 or 240 games. If the best trick has 12 points after 10 games, it
    // stops; with 20 points it goes on to 60, and from there to 240 only if the best is still
    // above 15.
    const isCheck = games === fewGames || games === moreGames
    if (isCheck && guesser.best.points <= mostPoints) break
    guesser.play(await prepareGame({ mode: 'practice', source: 'TOPIC', topics: [topic] }, setting))
  }
  return guesser.best
}

test.each(Object.entries(editions))(
  'the answers can not be guessed in the %s edition',
  async (_, edition) => {
    restore = useEdition(edition)
    vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
    // With the same random numbers in each run, a topic near the limit doesn't pass one time and
    // fail the next.
    vi.spyOn(Math, 'random').mockImplementation(seeded(7))
    useSettings()
    const files = readFiles(editionFolder(edition))
    useDatabases(await openMemoryDatabases(packAll(files)))
    beginAsGuest('guest')

    const topics = await withCards(await loadRootTopics())
    // Without this, an edition in which no topics are found would pass with nothing guessed.
    expect(topics.length).toBeGreaterThan(0)
    const guessed: string[] = []
    for (const topic of topics) {
      // Games need no waiting, so no timeout could end this otherwise.
      await setImmediate()
      for (const gameType of [GameType.choice, GameType.statement]) {
        const { name, points } = await guess(topic, gameType)
        if (points > mostPoints) guessed.push(`${topic.name}: ${name} (+${points.toFixed()} %)`)
      }
    }
    expect(guessed).toEqual([])
  },
)

/** Four letters in a row. Words that share them sound alike. */
const soundsIn = (text: string) =>
  comparedWords(text).flatMap(word =>
    Array.from({ length: Math.max(word.length - 3, 0) }, (_, at) => word.slice(at, at + 4)),
  )

/** What listeners notice who don't understand the question. */
const tricksByEar: Readonly<Record<string, Trick>> = {
  ...tricks,
  'resembles nothing in the question': (answers, question) =>
    answers.map(answer => -Number(soundsIn(answer).some(sound => question.includes(sound)))),
  'says yes or no': answers => answers.map(answer => Number(/^(Yes|No)\b/.test(answer))),
  'says neither yes nor no': answers => answers.map(answer => -Number(/^(Yes|No)\b/.test(answer))),
}

// In the games above, these answers are only letters.
test.each(Object.entries(editions))(
  'answers that are read aloud can not be guessed in the %s edition',
  (_, edition) => {
    const { topics } = readContent(readFiles(editionFolder(edition)))
    const questions = [...topics.values()].flatMap(topic => topic.questions)
    const heard = questions.filter(({ hearsAnswers, text, type }) => hearsAnswers && text && !type)
    const guessed = Object.entries(tricksByEar).flatMap(([name, trick]) => {
      // The right answers come first, so with one answer and two wrong ones, only index 0 counts
      // as right.
      const gains = heard.map(({ answers, text, wrong }) =>
        gainOf(trick, [...answers, ...wrong], text, at => at < answers.length),
      )
      // The mean gain in percent: 0.5, 0 and 0.1 make 100 * 0.6 / 3 = 20 points, which is
      // reported. Without such questions, dividing by 1 gives 0 instead of NaN.
      const points = (100 * gains.reduce((sum, gain) => sum + gain, 0)) / (gains.length || 1)
      return points > mostPoints ? `${name} (+${points.toFixed()} %)` : []
    })
    expect(guessed).toEqual([])
  },
)
