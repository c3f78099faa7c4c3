/*
 * Checks looking up a word, on the device and through the service, and keeping it as a card for
 * review. Every test starts with fresh in-memory databases, a guest session and the network
 * reported as off. A test that wants the service must therefore switch `online` to true and pass
 * `connect` a fetch with a prepared reply before it translates. Lookups run through `shownFor`,
 * which drains the generator, or `meaningOf`, which keeps its last result. The tests of kept words
 * call `keepWord` and read the outcome back through `learner()`.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { cleanWord, plainForms } from '../../../shared/basics/words'
import { listening } from '../../../shared/editions/listening'
import { Card, UserInfo } from '../../../shared/records'
import { writeReply } from '../../../shared/wire/wire'
import { beginAsGuest, beginSession } from '../../core/session'
import { settings } from '../../core/settings'
import { network } from '../../device/network'
import { connect } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { takeOver } from '../account/guest-data'
import { learner } from '../learner/learner'
import { databases, useDatabases } from '../sync/databases'
import { useEdition } from '../testing/edition'
import { keepWord, translate } from './dictionary'

const online = vi.spyOn(network, 'isOnline', 'get')

beforeEach(async () => {
  online.mockReturnValue(false)
  const databases = await openMemoryDatabases()
  // Rows of different languages belong together by their mediaId: 1 joins "Apple" in table 16 with
  // "pomme" in table 21.
  const insert = (id: number, language: number, word: string) => ({
    sql: `INSERT INTO Language_${language} VALUES(?, ?)`,
    values: [id, word],
  })
  await databases.vocabulary.write([
    ...[16, 21].map(id => ({ sql: `CREATE TABLE Language_${id}(mediaId, word)`, values: [] })),
    insert(1, 16, 'Apple'),
    insert(1, 21, 'pomme'),
    insert(2, 16, 'glasses'),
    insert(2, 21, 'lunettes'),
    insert(3, 16, 'glass'),
    insert(3, 21, 'verre'),
    insert(4, 16, 'goose'),
    insert(4, 21, 'oie'),
  ])
  const means = (word: string, ...meanings: string[]) => ({
    sql: 'INSERT INTO Meaning VALUES(21, ?, ?)',
    values: [word, JSON.stringify(meanings)],
  })
  // The form list is flat, in pairs of form and word, so "leaves" leads to both "leaf" and
  // "leave". "goose" has no meaning here, which leaves its picture as the only source. "use" and
  // "us" are both present so that "used" has two candidates.
  await databases.dictionary.write([
    { sql: 'CREATE TABLE Form(form, word)', values: [] },
    { sql: 'CREATE TABLE Meaning(languageId, word, meanings)', values: [] },
    {
      sql: 'INSERT INTO Form VALUES(?, ?)',
      values: ['leaves', 'leaf', 'leaves', 'leave', 'left', 'leave', 'geese', 'goose'],
    },
    means('leaf', 'feuille'),
    means('leave', 'quitter', 'laisser'),
    means('left', 'gauche'),
    means('compose', 'composer'),
    means('use', 'utiliser'),
    means('us', 'nous'),
    means('ad', 'annonce'),
    means('AD', 'après Jésus-Christ'),
  ])
  useDatabases(databases)
  beginAsGuest('guest')
  Object.assign(settings(), { nativeLangId: 21, box1Review: 1 })
})

test('words of other languages are found by their pictures', async () => {
  await databases().vocabulary.write([
    { sql: 'CREATE TABLE Language_24(mediaId, word)', values: [] },
    { sql: "INSERT INTO Language_24 VALUES(1, 'Apfel'), (4, 'Gans')", values: [] },
  ])
  // "goose" finds nothing because it is looked up in language 24, which has only "Gans". "GANS"
  // matches in spite of its capitals and is shown as it was typed.
  const found = await Promise.all(['Apfel', 'GANS', 'goose'].map(word => shownFor(word, 24)))
  expect(found).toEqual([[['Apfel', 'pomme']], [['GANS', 'oie']], []])
})

test('a word is found without the signs around it, and by its plain form', () => {
  expect(['(well-known),', "don't.", 'e.g.', '“Why?”'].map(cleanWord)).toEqual([
    'well-known',
    "don't",
    'e g',
    'Why',
  ])
  // Further candidates are allowed; only the given plain form has to be among them.
  const found = (word: string, ...plain: string[]) =>
    expect(plainForms(word)).toEqual(expect.arrayContaining(plain))
  found('Apples', 'apple')
  found('berries', 'berry')
  found('running', 'run')
  found('baked', 'bake')
  found('carried', 'carry')
  found('skies', 'sky')
  found('tapped', 'tap')
  found('stopping', 'stop')
  found('travelled', 'travel')
  found('they’re', 'they')
  found('dog’s', 'dog')
  // Near misses of the rules above: "tapped" leads to "tap", but "taped" must not.
  const others = { taped: 'tap', sites: 'sit', bitter: 'bit', shed: 'she', earring: 'ear' }
  for (const [word, other] of Object.entries(others)) expect(plainForms(word)).not.toContain(other)
})

/** All that is shown for a word, one after the other. */
async function shownFor(word: string, language?: number) {
  const shown: string[][] = []
  // Each card repeats the texts of the one before and adds the new ones, so the last is the most
  // complete.
  for await (const { frontText, backText, backTexts } of translate(word, language))
    shown.push([frontText, backText, ...backTexts])
  return shown
}

/**
 * Undefined when `translate` yields nothing.
 */
const meaningOf = async (word: string) => (await shownFor(word)).at(-1)

test.each([
  ['its own entry comes first', 'left', ['gauche']],
  ['a form of two words', 'Leaves', ['feuille', 'quitter', 'laisser']],
  ['a form by rule', 'composed', ['composer']],
  ['the likelier of two base forms', 'used', ['utiliser']],
  ['an irregular form of a word with a picture', 'geese', ['oie']],
  ['an abbreviation', 'AD', ['après Jésus-Christ']],
  ['a word that is written like an abbreviation', 'Ad', ['annonce']],
  ['a word in capitals, as on signs', 'LEAF', ['feuille']],
])('the app knows words without a network: %s', async (_, word, meanings) => {
  // The first element is the looked-up word itself, so it is cut off before comparing.
  expect((await meaningOf(word))?.slice(1)).toEqual(meanings)
})

test('what the device knows is there at once, and the service adds to it', async () => {
  // The comma is gone from the word shown, but the plural stays, although the meaning comes from
  // "Apple".
  expect(await meaningOf('apples,')).toEqual(['apples', 'pomme'])
  // "glasses" has a picture of its own, which must win over "glass" with "verre".
  expect(await meaningOf('glasses')).toEqual(['glasses', 'lunettes'])
  expect(await meaningOf('of')).toBeUndefined()

  online.mockReturnValue(true)
  const reply = (backText: string) => {
    const card = Card.create({ backText, backTexts: ['la pomme', 'Pomme'] })
    connect({ fetch: async () => new Response(writeReply('translate', card)) })
  }
  // The entity has to arrive as a plain apostrophe, while "<3" must survive. "Pomme" is dropped
  // for "apple", where the device already gave "pomme", but stays for "of", where nothing was
  // known.
  reply('l&#39;Apfel <3')
  expect(await shownFor('apple')).toEqual([
    ['apple', 'pomme'],
    ['apple', 'pomme', "l'Apfel <3", 'la pomme'],
  ])
  expect(await shownFor('of')).toEqual([['of', "l'Apfel <3", 'la pomme', 'Pomme']])
  // A failed request counts as no translation, so the device's answer stands alone.
  connect({ fetch: async () => new Response('', { status: 500 }) })
  expect(await meaningOf('apple')).toEqual(['apple', 'pomme'])
  // This reply never comes. Only the first value is requested, since the generator would go on to
  // wait for the service.
  connect({ fetch: () => new Promise(() => {}) })
  expect((await translate('apple').next()).value).toMatchObject({ backText: 'pomme' })
})

test('a word waits for a dictionary that is still arriving, and the service doesn’t wait for ever', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let arrive = () => {}
  const arrived = new Promise<void>(resolve => {
    arrive = resolve
  })
  const { dictionary, vocabulary } = databases()
  const query = dictionary.query.bind(dictionary)
  // Holds every dictionary query back until `arrive` is called, then passes it to the real one
  // bound above.
  vi.spyOn(dictionary, 'query').mockImplementation(async (...asked) => {
    await arrived
    return query(...asked)
  })
  // The lookup runs up to its network check at once, so it still counts as offline when the next
  // line changes that.
  const offline = meaningOf('left')
  online.mockReturnValue(true)
  const card = Card.create({ backText: 'à gauche' })
  connect({ fetch: async () => new Response(writeReply('translate', card)) })
  const both = translate('left')
  const first = both.next()
  // 6000 ms is past the 5000 ms that the service's answer waits for the device, so it is now shown
  // first.
  await vi.advanceTimersByTimeAsync(6000)
  expect((await first).value).toMatchObject({ backText: 'à gauche' })
  arrive()
  expect(await offline).toEqual(['left', 'gauche'])
  // The late meaning is appended: "à gauche" remains the main text and "gauche" follows it.
  expect((await both.next()).value).toMatchObject({ backTexts: ['gauche'] })

  // An error on the device is logged and treated as no meanings, so the service can still answer.
  vi.spyOn(vocabulary, 'read').mockRejectedValue(new Error('damaged'))
  expect(await meaningOf('unknown')).toEqual(['unknown', 'à gauche'])
})

test('words are not kept in an edition that teaches no language', async () => {
  await keepWord(Card.create({ frontText: 'apple', backText: 'pomme' }))
  expect(await learner().ownTopics.load()).toEqual([])
})

test('words that are tapped again and again become one card each, due tomorrow', async () => {
  const restore = useEdition(listening)
  onTestFinished(restore)
  beginAsGuest('guest')
  const word = (frontText: string, backText: string) => Card.create({ frontText, backText })
  const words = [word('apple', 'pomme'), word('Apple', 'pomme'), word('sun', 'soleil')]
  // Seven calls at once, of which two cards remain. "Apple" equals "apple" when case is ignored,
  // and "taxi" is skipped because its translation contains the word itself.
  await Promise.all([...words, word('taxi', 'Taxi'), ...words].map(keepWord))

  const { due: reviews, ownCards, ownTopics } = learner()
  const topics = await ownTopics.load()
  expect(topics).toMatchObject([
    { name: 'Dictionary', importedId: AppConstants.dictionaryTopicMark, parentId: '-100' },
  ])
  const cards = (await ownCards.load()).sort((a, b) => a.orderIndex! - b.orderIndex!)
  // The word kept last comes first: "sun" followed "apple" but has index 0.
  expect(cards.map(card => [card.frontText, card.orderIndex, card.parentId])).toEqual([
    ['sun', 0, topics[0]!.id],
    ['apple', 1, topics[0]!.id],
  ])
  const tomorrow = Day.add(Day.start(Date.now()), 1)
  const due = await reviews.cards(Day.add(tomorrow, 1))
  // Box 1, and the `database` value of the card, which `keepWord` copies into `dataType`.
  expect(due.map(({ boxNum, dataType }) => [boxNum, dataType])).toEqual([
    [1, 3],
    [1, 3],
  ])
  // Looking words up doesn't count as practice.
  expect((await learner().days.studied(Day.start(Date.now()))).size).toBe(0)

  // An account takes over what the guest looked up.
  beginSession(UserInfo.create({ id: 'ann', account: 'ann', loggedIn: true }))
  await takeOver(learner(), 'guest')
  // `learner()` is called again because the stores taken from it above belong to the guest.
  const own = [await learner().ownTopics.load(), await learner().ownCards.load()]
  expect(own.map(({ length }) => length)).toEqual([1, 2])
})
