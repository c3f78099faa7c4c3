/*
 * Runs the topic loaders against in-memory databases, with the remote module mocked. Each test
 * stores topics first and then compares what the loaders give back. The first group needs only
 * stored topics. The second lets the mocked ask answer from variables that a test may change
 * between two calls, so it can play a service that has new content or fails. EditionConfig and its
 * settings are shared by the tests, so a changed setting has to be set back.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { EditionConfig } from '../../../shared/editions/config'
import { Card, CardData, Topic, TopicProgress, UserInfo } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { appId } from '../../core/edition'
import { on } from '../../core/events'
import { beginAsGuest, currentUser } from '../../core/session'
import { ask } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { learner } from '../learner/learner'
import { databases, useDatabases } from '../sync/databases'
import { loadGameCards } from './cards'
import { downloadCards, downloadTopic } from './download'
import {
  cardParentIds,
  forLanguage,
  loadCardLists,
  loadChildTopics,
  loadCourseTopics,
  loadLessonTopics,
  loadRootTopics,
  loadTopics,
} from './topics'

// Vitest moves this call above the imports, so the loaders get the mocked module as well.
vi.mock('../../remote')

const topic = (id: Id, parentId: Id, more: Partial<Topic> = {}) =>
  Topic.create({ id, parentId, name: `topic ${id}`, lastUpdate: 5, ...more })

/**
 * A topic with cards has its own id as its only child id, and cardParentIds gives that id back.
 */
const leaf = (id: Id, parentId: Id, totalCardNum: number, status = 1) =>
  topic(id, parentId, { childIds: [id], status, totalCardNum })

const save = (...topics: Topic[]) => databases().content.store(Topic).save(topics)

// New databases for each test allow the same short ids to be used again with other contents.
beforeEach(async () => {
  useDatabases(await openMemoryDatabases())
  beginAsGuest('guest')
})

describe('the topic tree', () => {
  it('has all that lies inside, by priority and with progress, and leaves out what is not published', async () => {
    await save(
      topic('1', appId()),
      topic('2', '1', { priority: 2 }),
      { ...leaf('3', '1', 12), priority: 1 },
      leaf('4', '2', 10),
      topic('5', '1', { status: 0 }),
      topic('6', '1', { status: 2 }),
    )
    // Both topics were passed with 10 cards. Topic 4 still has 10 and stays passed. Topic 3 now
    // has 12, so it loses the pass but keeps its progress of 100.
    const { userId } = learner().owner
    const passed = (topicId: Id) =>
      TopicProgress.create({
        id: topicId,
        topicId,
        userId,
        appId: appId(),
        passed: 1,
        progress: 100,
        lastChildCardNum: 10,
      })
    await learner().topics.save(passed('3'), passed('4'))

    const [root] = await loadRootTopics()
    const [first, second, ...others] = await loadChildTopics(root!)
    expect(others).toEqual([])
    // The topic got new cards since.
    expect(first).toMatchObject({ id: '3', progress: { passed: 0, progress: 100 } })
    expect(second).toMatchObject({
      id: '2',
      childTopics: [{ id: '4', progress: { passed: 1 } }],
    })

    // With this code in the permission, the same call also lists topic 6, which its status 2 kept
    // out before.
    currentUser().permission = { ...UserInfo.create(), codes: [1] } as never
    expect((await loadChildTopics(root!)).map(({ id }) => id)).toContain('6')
  })

  it('lists what is still being prepared in some editions, but asks nothing of it', async () => {
    EditionConfig.listsComingTopics = true
    // The id is the status plus 10: status -1 gets id 9 and status 4 gets id 14. Subtracting 10
    // below gives the status back.
    const ids = [-1, 0, 1, 2, 3, 4].map(status => `${status + 10}`)
    await save(topic('1', appId()), ...ids.map(id => leaf(id, '1', 9, Number(id) - 10)))
    const [root] = await loadTopics(['1'])
    expect(root!.childTopics.map(({ id }) => id)).toEqual(['11', '12', '13', '14'])
    // The root was loaded while the setting was on and still holds all four topics, so
    // cardParentIds itself has to drop 13. The new load then lists 11 alone.
    EditionConfig.listsComingTopics = false
    expect(cardParentIds(root!)).toEqual(['11', '12', '14'])
    expect((await loadChildTopics(root!)).map(({ id }) => id)).toEqual(['11'])
  })

  it('shows what is published for all or for courses in a lesson, and nothing else', async () => {
    const inLesson = [1, 4].map(status => leaf(`${status}`, '9', 5, status))
    await save(topic('9', '8', { status: 4 }), ...inLesson)
    const [lesson] = await loadCourseTopics(['9'])
    const shown = async (childIds: Id[]) =>
      (await loadLessonTopics({ ...lesson!, childIds })).map(({ id }) => id)
    // Without child ids the lesson shows what is stored below it. With them, their order counts,
    // so 4 comes before 1.
    expect([await shown([]), await shown(['4', '1'])]).toEqual([
      ['1', '4'],
      ['4', '1'],
    ])
    // The setting lets status 2 and 3 into a topic's children, as tested above, but must not let
    // them into a lesson.
    EditionConfig.listsComingTopics = true
    await save(leaf('2', '9', 5, 2), leaf('3', '9', 5, 3))
    expect(await shown([])).toEqual(['1', '4'])
    EditionConfig.listsComingTopics = false
  })

  // Each topic is the parent of the other. Topic 1 must not appear again below topic 2, or loading
  // would never end.
  it('ends where it leads back to itself', async () => {
    await save(topic('1', '2'), topic('2', '1'))
    const [found] = await loadTopics(['1'])
    expect(found).toMatchObject({ childTopics: [{ id: '2', childTopics: [] }] })
  })

  // Each row has the languages of the roots, the learner's own language and the languages that
  // remain. A single root stays even if its language doesn't fit, as 3 does for 62.
  it.each([
    ['the own language', [16, 21], 21, [21]],
    ['English', [16, 21], 62, [16]],
    ['the one for all', [0, 21], 62, [0]],
    ['none', [3, 21], 62, []],
    ['the only one', [3], 62, [3]],
  ])('shows of roots in several languages %s', (_, languages, own, shown) => {
    const roots = languages.map((languageId, index) =>
      topic(`${index}`, '9', { type: 2, languageId }),
    )
    // The choice by language concerns type 2 only, so this topic has to remain in every row.
    const other = topic('o', '9', { type: 1 })
    const seen = forLanguage([...roots, other], own)
    expect(seen).toContain(other)
    expect(seen.filter(({ type }) => type === 2).map(({ languageId }) => languageId)).toEqual(shown)
  })
})

describe('with a service that has newer content', () => {
  const cards = Array.from({ length: 450 }, (_, index) =>
    Card.create({ id: `${1000 + index}`, parentId: '2', frontText: `q${index}`, lastUpdate: 9 }),
  )
  const asked: string[] = []
  let topics: Topic[] = []
  let failing = false

  beforeEach(() => {
    EditionConfig.hasFixedTopics = false
    asked.length = 0
    failing = false
    topics = [leaf('2', '1', 450)]
    const answers: Record<string, () => unknown> = {
      getTopics: () => topics,
      getTopicByIds: () => topics,
      getCardsOfParents: () => new Map([['2', cards]]),
      getCardIdsData: () => [CardData.create({ id: '2', cardIds: cards.map(card => card.id!) })],
    }
    vi.mocked(ask).mockImplementation((async (method: string) => {
      // Noted before the error is thrown, so failed requests count too. Even while failing is set,
      // getTopics still answers.
      asked.push(method)
      if (failing && method !== 'getTopics') throw new Error('No answer')
      return { result: answers[method]!() }
    }) as never)
  })
  afterEach(() => {
    EditionConfig.hasFixedTopics = true
  })

  it('tells of new topics once they are stored, and of the same ones never again', async () => {
    const owner = new AbortController()
    const news = vi.fn()
    on('OnUpdateTopicsEvent', news, owner.signal)
    const parent = topic('1', appId(), { database: 2 })
    // The first call returns what is stored, which is nothing, while the request goes on. The
    // event tells when a second call will find the topic.
    expect(await loadChildTopics(parent)).toEqual([])
    await vi.waitFor(() => expect(news).toHaveBeenCalledTimes(1))
    expect(await loadChildTopics(parent)).toMatchObject([{ id: '2', totalCardNum: 450 }])

    topics = [...topics, topic('8', '1', { status: -1 })]
    await loadChildTopics(parent)
    await vi.waitFor(() => expect(asked).toHaveLength(3))
    // The third answer adds only a topic of status -1. The pause gives a wrong second event time
    // to arrive before the count is checked.
    await new Promise(resolve => setTimeout(resolve, 20))
    expect(news).toHaveBeenCalledTimes(1)
    owner.abort()
  })

  it('downloads all cards of a topic, or says that it could not', async () => {
    await save(leaf('2', '1', 450))
    const [known] = await loadTopics(['2'])
    failing = true
    await expect(downloadCards(['2'])).rejects.toThrow('No answer')
    // The failed download must leave no list behind that would pass for a complete one.
    expect(await loadCardLists([known!])).toEqual([])
    failing = false
    await downloadTopic(known!, () => {})
    expect((await loadCardLists([known!]))[0]?.cardIds).toHaveLength(450)
  })

  it('gives the topics of a course in order, as many as it can get', async () => {
    const [near, far] = ['5000000000000002', '5000000000000007']
    await save({ ...leaf(far, '1', 3), orderIndex: 2 })
    topics = [{ ...leaf(near, '1', 450), orderIndex: 1 }]
    // Only the far topic is stored. Asked for both, the loader gives that one despite the failure;
    // asked for the near one alone, it has nothing to give and passes the error on.
    failing = true
    expect(await loadCourseTopics([far, near])).toMatchObject([{ id: far }])
    await expect(loadCourseTopics([near])).rejects.toThrow('No answer')
    failing = false
    // The near topic has orderIndex 1 and comes first, although the far one is asked for first.
    expect(await loadCourseTopics([far, near])).toMatchObject([{ id: near }, { id: far }])
  })

  it('plays a topic whose cards were never here', async () => {
    await save(leaf('2', '1', 450))
    // Only the topic is stored, so the 30 cards must come from the service's 450, whose texts run
    // from q0 to q449.
    const played = await loadTopics(['2'])
    const game = { mode: 'practice', source: 'TOPIC', topics: played } as const
    const chosen = await loadGameCards(game, 30)
    expect(chosen).toHaveLength(30)
    expect(chosen[0]?.frontText).toMatch(/^q\d/)
  })
})
