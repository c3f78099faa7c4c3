/*
 * Packs the app's content files into in-memory databases and checks that topics, games and
 * questions built from them fit together. The first tests follow ids from the root topics through
 * card lists to cards, games and lenders; later ones load a whole topic and test which answers
 * count as right or wrong. The databases, guest session and settings are shared, so tests that
 * depend on the language set `nativeLangId` before loading.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { readFiles, sourceFolder } from '../../../content/files/files'
import { packAll } from '../../../content/packing/app-files'
import { listening } from '../../../shared/editions/listening'
import { newCardProgress } from '../../../shared/learning/review'
import { differentPairs } from '../../../shared/questions/kinds/matching'
import { spelling, typedQuestion } from '../../../shared/questions/kinds/spelling'
import { borrowAnswers } from '../../../shared/questions/parts/borrowing'
import { turned } from '../../../shared/questions/parts/listening'
import type { Card, Topic } from '../../../shared/records'
import { appId } from '../../core/edition'
import { beginAsGuest, userId } from '../../core/session'
import { settings } from '../../core/settings'
import { openMemoryDatabases } from '../../storage/memory'
import { learner } from '../learner/learner'
import { useDatabases } from '../sync/databases'
import { useEdition } from '../testing/edition'
import { loadCards, loadGameCards, loadLenders } from './cards'
import { useFirstContent } from './first'
import { missingPacked } from './packed'
import { loadCardLists, loadChildTopics, loadRootTopics, loadTopics } from './topics'

const game = { mode: 'practice', source: 'TOPIC' } as const

const deckOf = (cards: readonly Card[]) => ({
  cards,
  waiting: [],
  // Whatever card is asked about, the whole deck lends, the card itself included, so each test
  // decides which cards can supply wrong answers.
  lenders: () => cards,
  percent: 0,
  isMixed: false,
})

beforeAll(async () => {
  useDatabases(await openMemoryDatabases(packAll(readFiles(sourceFolder))))
  beginAsGuest('guest')
})

/**
 * Stops at the first topic on each branch that counts cards, so topics below it aren't visited; a
 * branch without a count yields nothing.
 */
const withCards = (topics: readonly Topic[]): Topic[] =>
  topics.flatMap(topic => (topic.totalCardNum ? [topic] : withCards(topic.childTopics)))

describe('the content that comes with the app', () => {
  it('gives every card that a topic counts', async () => {
    const roots = await loadRootTopics()
    expect(roots.map(({ name }) => name)).toEqual(['Practice', 'Cards', 'English', 'Vocabulary'])
    for (const root of roots) {
      const topics = withCards(await loadChildTopics(root))
      expect(topics.length, root.name).toBeGreaterThan(5)
      for (const topic of topics) {
        const lists = await loadCardLists([topic])
        const ids = lists.flatMap(({ cardIds }) => cardIds)
        const cards = await loadCards(topic.database, ids)
        // `loadCards` drops ids it can't find and repeats none, so a missing card or an id listed
        // twice makes the two lists differ.
        expect(
          cards.map(({ id }) => id),
          topic.name,
        ).toEqual(ids)
        expect(ids, topic.name).toHaveLength(topic.totalCardNum)
        for (const { childCards, childIds } of cards) {
          expect(childCards.map(({ id }) => id)).toEqual(childIds)
        }
      }
    }
  })

  it('makes a game of a folder, its cards named after it and with others to lend answers', async () => {
    const [practice] = await loadRootTopics()
    const [folder] = await loadTopics([(await loadChildTopics(practice!))[0]!.id!])
    const cards = await loadGameCards({ ...game, topics: [folder!] }, 30)
    expect(new Set(cards.map(({ id }) => id)).size).toBe(30)
    expect(new Set(cards.map(({ topicId }) => topicId))).toEqual(new Set([folder!.id]))
    expect(new Set(cards.map(({ parentId }) => parentId)).size).toBeGreaterThan(2)
    const lenders = await loadLenders(cards)
    for (const { parentId } of cards) {
      const lent = lenders.get(parentId!)!
      const own = lent.filter(card => card.parentId === parentId)
      // Own cards lead because `chooseLenders` appends neighbours after them. A parent with 5
      // cards gives its 5 first and then others, up to 20 in all; one with 12 lends just its 12,
      // since neighbours are asked only below 8.
      expect(lent[0]).toBe(own[0])
      expect(lent.length > own.length, 'others lend where these are too few').toBe(own.length < 8)
    }
  })

  it('reviews cards for the topic with which they were practised', async () => {
    const [practice] = await loadRootTopics()
    const [folder] = await loadTopics([(await loadChildTopics(practice!))[0]!.id!])
    const [known, other] = await loadGameCards({ ...game, topics: [folder!] }, 2)
    await learner().progress.save(newCardProgress(known!, userId(), appId()))
    const cardIds = new Map([[known!.database, [known!.id!, other!.id!]]])
    // Without topics in the game, `inLastTopics` names the cards. Only `known` has progress, so
    // `other` falls back to its own `parentId`. The limit of 10 plays no part when `cardIds` are
    // given.
    const cards = await loadGameCards({ ...game, source: 'CALENDAR', cardIds }, 10)
    expect(cards.map(({ topicId, topicName }) => [topicId, topicName])).toEqual([
      [folder!.id, folder!.name],
      [other!.parentId, expect.stringMatching(/./)],
    ])
  })

  it('tells removed cards from those that are still being downloaded', async () => {
    // The same unknown id must give two results: nothing while the first content is empty, since
    // the card may still come, and the id itself after the call without an argument.
    useFirstContent({ topics: [], lists: [], cards: [] })
    expect(await missingPacked(['gone'])).toEqual(new Set())
    useFirstContent()
    expect(await missingPacked(['gone'])).toEqual(new Set(['gone']))
  })

  it('accepts other usual words of the language for a typed one', async () => {
    settings().nativeLangId = 24
    // A limit of -1 makes `chooseCards` return the whole topic; a limited, random choice might
    // lack the word looked up below.
    const words = await loadGameCards({ ...game, topics: await loadTopics(['1000']) }, -1)
    const phone = words.find(({ frontText }) => frontText === 'mobile phone')!
    const isRight = (text: string) =>
      spelling.judge(typedQuestion(phone), { text, isSent: true })!.right
    expect(['Handy', 'Smartphone', 'cell phone'].map(isRight)).toEqual([true, true, false])
  })

  it('never offers "purse" as a wrong word for the picture of a handbag', async () => {
    settings().nativeLangId = 24
    const words = await loadGameCards({ ...game, topics: await loadTopics(['1000']) }, -1)
    const [handbag, purse] = ['handbag', 'purse'].map(word =>
      turned(words.find(({ frontText }) => frontText === word)!),
    )
    // The deck holds a single candidate, so an empty result means it was refused. The rule works
    // in one direction: a handbag may still be a wrong answer for a purse.
    expect(borrowAnswers(handbag!, deckOf([purse!]), 1)).toEqual([])
    expect(borrowAnswers(purse!, deckOf([handbag!]), 1)).toHaveLength(1)
  })

  it('never offers a right translation as a wrong one, also where learners type the English word', async () => {
    settings().nativeLangId = 59
    const restore = useEdition(listening)
    const words = await loadGameCards({ ...game, topics: await loadTopics(['1000']) }, -1)
    restore()
    const find = (word: string) => words.find(({ frontText }) => frontText === word)!
    const cards = ['mobile phone', 'telephone', 'radio'].map(find)
    const [mobile, , radio] = cards as [Card, Card, Card]
    const wrongFor = (card: Card) =>
      borrowAnswers(card, deckOf(cards), 2).map(({ answer }) => answer.text)
    // Two wrong answers are wanted but one comes, as `telephone` is left out for being right too.
    // For `radio` both others qualify, sorted because their order isn't what is tested.
    expect(wrongFor(mobile)).toEqual(['radyo'])
    expect(wrongFor(radio).toSorted()).toEqual(['cep telefonu', 'telefon'])
    expect(differentPairs(cards)).toEqual([mobile, radio])
    const asked = spelling.make(mobile, { ...deckOf(words), listening: { isOn: false } })!
    const isRight = (text: string) => spelling.judge(asked, { text, isSent: true })!.right
    expect(['mobile', 'smartphone', 'telefon'].map(isRight)).toEqual([true, true, false])
  })

  it('never calls it wrong that an owl is a bird', async () => {
    settings().nativeLangId = 16
    const animals = await loadGameCards({ ...game, topics: await loadTopics(['300']) }, -1)
    const find = (word: string) => animals.find(({ frontText }) => frontText === word)!
    const [bird, owl, beetle, bee, ladybird] = ['bird', 'owl', 'beetle', 'bee', 'ladybird'].map(
      find,
    )
    // The asked card is in its own deck, so a result of `false` also shows that it isn't offered
    // as its own wrong answer.
    const isWrongFor = (asked?: Card, other?: Card) =>
      borrowAnswers(asked!, deckOf([asked!, other!]), 1).length > 0
    expect(isWrongFor(bird, owl)).toBe(false)
    expect(isWrongFor(owl, bird)).toBe(true)
    expect(isWrongFor(beetle, ladybird)).toBe(false)
    expect(isWrongFor(beetle, bee)).toBe(true)
    // A clash in one direction is enough to keep two cards apart: `bird` is dropped beside `owl`,
    // although it counted as a wrong answer for `owl` above.
    expect(differentPairs([owl!, bird!, bee!])).toEqual([owl, bee])
  })

  it.each<[number, string, Partial<Card>]>([
    [16, 'an English word with a picture alone', { frontText: 'cat', backText: '' }],
    [21, 'the word in the language of the learner', { frontText: 'cat', backText: 'chat' }],
    [5, 'English where a language has no words', { frontText: 'cat', backText: '' }],
  ])('answers in language %i with %s', async (nativeLangId, _, expected) => {
    settings().nativeLangId = nativeLangId
    const [animals] = (await loadTopics(['300']))!
    const cards = await loadGameCards({ ...game, topics: [animals!] }, -1)
    const cat = cards.find(({ frontText }) => frontText === 'cat')
    // An empty `backText` must match exactly, and the picture must be inlined as a data URL. If no
    // cat was found, the match fails too.
    expect(cat).toMatchObject({ ...expected, backImage: expect.stringMatching(/^data:image/) })
  })
})
