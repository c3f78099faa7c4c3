/*
 * Checks which wrong choices a question gets, mostly by counting over many games with real
 * content. `playAll` tells its callback how often each answer on show has already appeared in the
 * same game, and the tests use this to see whether that would give the right one away. The last
 * tests look at learners' own topics and at the vocabulary in several languages. They share the
 * databases of `beforeAll`, so what one test adds is still there for the next.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { readFiles, sourceFolder } from '../../../content/files/files'
import { packAll } from '../../../content/packing/app-files'
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { newCardProgress } from '../../../shared/learning/review'
import type { Question } from '../../../shared/questions/kinds/kinds'
import { type Side, sideKey } from '../../../shared/questions/parts/sides'
import { Card, CardProgress, type Topic } from '../../../shared/records'
import { GameType, SourceCode } from '../../../shared/records/codes'
import type { GameOptions } from '../../core/places'
import { beginAsGuest } from '../../core/session'
import { settings } from '../../core/settings'
import { loadCards } from '../../data/content/cards'
import { addOwnCard, createOwnTopic } from '../../data/content/own-topics'
import { loadChildTopics, loadRootTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { cardsToReview } from '../../data/study/reviews'
import { databases, useDatabases } from '../../data/sync/databases'
import { network } from '../../device/network'
import { openMemoryDatabases } from '../../storage/memory'
import { seeded } from '../testing/fixtures'
import { playableNow } from './playable'
import { prepareGame } from './prepare'

const names = ['Years to remember', 'Inventors and discoverers', 'Animal', 'Sport', 'Opposites']
let topics: Topic[]

beforeAll(async () => {
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  useDatabases(await openMemoryDatabases(packAll(readFiles(sourceFolder))))
  beginAsGuest('guest')
  const shelves = await Promise.all((await loadRootTopics()).map(loadChildTopics))
  const all = shelves.flat().flatMap(topic => [topic, ...topic.childTopics])
  topics = all.filter(({ name }) => names.includes(name))
  // A topic that was renamed or moved deeper would silently drop out of the statistics, so the
  // number found is checked first.
  expect(topics).toHaveLength(names.length)
})

const answersOf = (question: Question): Side[] => {
  if (question.kind === 'choice') return [...question.choices]
  // Other kinds have no answers on show and yield an empty list, so they leave the counts alone.
  return question.kind === 'statement' ? [question.shown] : []
}

/** Plays many games, and tells for each question how often its answers were already shown in the game. */
async function playAll(gameType: number, note: (question: Question, seen: number[]) => void) {
  // Each call starts the generator from the same seed, so the shares measured below are the same
  // in each run.
  vi.spyOn(Math, 'random').mockImplementation(seeded(3))
  const setting = { ...settings(), gameTypes: [gameType] }
  // Thirty rounds of five topics make 150 games. The list is built when the function is called, as
  // `topics` is still empty while the tests are being declared.
  for (const topic of Array<Topic[]>(30).fill(topics).flat()) {
    const game: GameOptions = { mode: 'practice', source: 'TOPIC', topics: [topic] }
    const shown: string[] = []
    for (const question of await prepareGame(game, setting)) {
      const looks = answersOf(question).map(sideKey)
      // The counts are taken before the question's own answers are added. If a, b and a were shown
      // so far, a question with a and c is noted with 2 and 0.
      note(
        question,
        looks.map(look => shown.filter(other => other === look).length),
      )
      shown.push(...looks)
    }
  }
}

test.each([
  ['least', Math.min],
  ['most', Math.max],
])('the choice that was shown %s often is not more often right than others', async (_, best) => {
  let right = 0
  let byChance = 0
  // Plays a learner who picks by frequency alone and, in a tie, one of the tied choices. If four
  // choices were shown 0, 2, 0 and 1 times, the least shown are two. With the right one among them
  // this adds 1/2, while blind guessing adds 1/4. Over all questions both sums should be nearly
  // equal.
  await playAll(GameType.choice, (question, seen) => {
    if (question.kind !== 'choice') return
    const picked = question.choices.filter((_, index) => seen[index] === best(...seen))
    right += picked.filter(choice => choice.right).length / picked.length
    byChance += 1 / question.choices.length
  })
  expect(right / byChance).toBeGreaterThan(0.9)
  expect(right / byChance).toBeLessThan(1.1)
})

test('a statement is not more often true when its answer is new', async () => {
  // Each pair counts the false statements first and the true ones second, as `isTrue` becomes the
  // index 0 or 1. An answer seen 0 times in the game counts as new.
  const counts = { new: [0, 0], known: [0, 0] }
  await playAll(GameType.statement, (question, [seen]) => {
    if (question.kind === 'statement') counts[seen ? 'known' : 'new'][Number(question.isTrue)]!++
  })
  const shareTrue = ([no, yes]: number[]) => yes! / (no! + yes!)
  expect(Math.abs(shareTrue(counts.new) - shareTrue(counts.known))).toBeLessThan(0.15)
})

test('an own topic borrows from others only what it lacks, and only in its languages', async () => {
  const [english, german, french] = [16, 13, 21]
  const createList = async (name: string, backLanguage: number, words: Record<string, string>) => {
    const topic = await createOwnTopic(name, AppConstants.myDataRootId)
    for (const [frontText, backText] of Object.entries(words)) {
      const languages = { frontLanguage: english, backLanguage }
      await addOwnCard(topic, Card.create({ frontText, backText, ...languages }))
    }
    return topic
  }
  // Three cards give each other enough wrong choices, so this list must not borrow the colour.
  const numbers = await createList('Numbers', german!, { four: 'vier', five: 'fünf', six: 'sechs' })
  const colours = await createList('Colours', german!, { red: 'rot' })
  // This list has the same front language but another back language. Its words must not turn up
  // among the choices of the German lists.
  await createList('Famille', french!, { child: 'enfant', sister: 'sœur', brother: 'frère' })

  const shownIn = async (topic: Topic) => {
    const setting = { ...settings(), gameTypes: [GameType.choice] }
    const game: GameOptions = { mode: 'practice', source: 'TOPIC', topics: [topic] }
    const questions = await prepareGame(game, setting)
    return questions.map(question =>
      answersOf(question)
        .map(({ text }) => text)
        .sort(),
    )
  }
  expect(await shownIn(numbers)).toEqual(Array(3).fill(['fünf', 'sechs', 'vier']))
  // The only colour has one answer of its own, so two of its three choices are borrowed. Which
  // numbers lend them is left to chance, so the next lines only check that all come from the
  // German lists.
  const [shown = []] = await shownIn(colours)
  expect(shown).toHaveLength(3)
  expect(['fünf', 'rot', 'sechs', 'vier']).toEqual(expect.arrayContaining(shown))
})

test.each([
  ['English', 16],
  ['Filipino', 19],
  ['Vietnamese', 62],
])(
  'each word is found and reviewed in %s, and no answer looks unlike the others',
  async (_, nativeLangId) => {
    // A guest of its own for each language keeps the reviews of the earlier runs out of the count
    // of due cards below.
    beginAsGuest(`guest ${nativeLangId}`)
    settings().nativeLangId = nativeLangId
    const words = await databases().vocabulary.query(
      'SELECT CAST(mediaId AS TEXT) AS id FROM Picture',
    )
    const ids = words.map(({ id }) => String(id))
    // Each word is loaded by itself and the results keep the order of the ids, so a word that
    // isn't found shows up as a gap in the comparison.
    const found = await Promise.all(ids.map(id => loadCards(SourceCode.vocabulary, [id])))
    expect(found.flatMap(cards => cards.map(({ id }) => id))).toEqual(ids)

    const { due, owner, progress } = learner()
    const today = Day.start(Date.now())
    const isDue = { dataType: SourceCode.vocabulary, reviewDate: today }
    const answered = ids.map(id => newCardProgress(Card.create({ id }), owner.userId, owner.appId))
    // Makes each word due today, as if it had been learnt before. The limit of `cardsToReview` is
    // then the number of words, so that none is cut off.
    await progress.save(...answered.map(each => CardProgress.copy(each, isDue)))
    expect((await due.count(Day.add(today, 1))).get(today)).toBe(ids.length)
    const cardIds = await cardsToReview(today, ids.length, playableNow)
    const game: GameOptions = { mode: 'practice', source: 'CALENDAR', cardIds }
    const questions = await prepareGame(game, { ...settings(), gameTypes: [GameType.choice] })
    expect(new Set(questions.map(({ card }) => card.id))).toEqual(new Set(ids))
    // A choice without text beside choices with text would stand out. Either all of them have text
    // or none has.
    const unlike = questions.filter(question => {
      const looks = answersOf(question).map(({ text }) => text !== '')
      return new Set(looks).size > 1
    })
    expect(unlike.map(({ card }) => card.frontText)).toEqual([])
  },
)
