/*
 * Runs the same small probes in the general and in the listening edition and compares what they
 * find, so that a difference between the two is tied to the switch that causes it. Content is
 * packed once per edition, and `enter` then sets up edition, settings, databases and a guest
 * before each look. Where a switch is a boolean, the listening edition is entered again with just
 * this value taken from the general one, and then has to behave like it. The tests share
 * `restore`, which undoes the latest edition.
 */
import { join } from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { readFiles } from '../../../content/files/files'
import { packAll } from '../../../content/packing/app-files'
import { mediaIdOf } from '../../../content/words/vocabulary'
import { isListeningEdition } from '../../../shared/editions/config'
import type { Edition } from '../../../shared/editions/edition'
import { general } from '../../../shared/editions/general'
import { listening } from '../../../shared/editions/listening'
import { scoreTable } from '../../../shared/learning/exam-scores'
import { spelling, typedQuestion } from '../../../shared/questions/kinds/spelling'
import { CardProgress, Topic } from '../../../shared/records'
import { GameType, SourceCode } from '../../../shared/records/codes'
import { appId } from '../../core/edition'
import { beginAsGuest } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { drawCards } from '../../data/challenges/challenges'
import { fetchClasses } from '../../data/content/classes'
import { packagesOf } from '../../data/content/packages'
import { tipsPage } from '../../data/content/tips'
import { cardParentIds, loadChildTopics, loadRootTopics } from '../../data/content/topics'
import { vocabulary } from '../../data/content/vocabulary'
import { databases, useDatabases } from '../../data/sync/databases'
import { useEdition } from '../../data/testing/edition'
import { network } from '../../device/network'
import { ask } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { drawQuizzes } from '../challenges/draw'
import { card, deck, seeded } from '../testing/fixtures'
import { askCards } from './ask'
import { prepareGame } from './prepare'

// Vitest moves this call above the imports, so `ask` is already a mock when the modules that use
// it are loaded.
vi.mock('../../remote')

const editions = { general, listening }
/**
 * The keys are the edition objects themselves, so a lookup needs the original object. A spread
 * copy would find nothing.
 */
const packed = new Map<Edition, Map<string, Buffer>>()
/**
 * Starts as a function that does nothing, and later holds the undo of the latest `useEdition`.
 * `afterEach` calls it too, so an edition doesn't leak into the next test when an expectation
 * fails halfway.
 */
let restore = () => {}

beforeAll(() => {
  for (const edition of Object.values(editions)) {
    restore = useEdition(edition)
    packed.set(edition, packAll(readFiles(join('content', edition.contentFolder))))
    restore()
  }
})

beforeEach(() => {
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(true)
  vi.mocked(ask)
    .mockReset()
    .mockResolvedValue({ result: [] } as never)
})
afterEach(() => {
  vi.restoreAllMocks()
  restore()
})

/**
 * The switches are laid over the edition, but the content is looked up by the edition without
 * them. A changed switch therefore meets the same content as before.
 */
async function enter(edition: Edition, switched: Partial<Edition> = {}) {
  restore = useEdition({ ...edition, ...switched })
  // One test enters up to three times, and its probes look at the calls since the last entry.
  vi.mocked(ask).mockClear()
  useSettings()
  useDatabases(await openMemoryDatabases(packed.get(edition)!))
  beginAsGuest('guest')
}

/** The first topic that has enough cards for a practice of any length here. */
async function firstTopic() {
  const isLarge = ({ totalCardNum }: Topic) => totalCardNum > 5
  let [topic] = await loadRootTopics()
  // Goes down one level at a time, to the first child with more than 5 cards or, if none is that
  // large, to the first child, whose own children are looked at next.
  while (!isLarge(topic!)) {
    const inside = await loadChildTopics(topic!)
    topic = inside.find(isLarge) ?? inside[0]
  }
  return topic!
}

async function firstGame() {
  const topic = await firstTopic()
  return prepareGame({ mode: 'practice', source: 'TOPIC', topics: [topic] }, settings(), seeded())
}

/** The results of asking a little-known word many times. */
function askWord(gameType: number) {
  const progress = CardProgress.create({ history: [1, 1, 1] })
  const word = (id: number) => card(id, { progress, database: SourceCode.vocabulary })
  const asking = {
    ...deck([2, 3, 4, 5].map(word), seeded()),
    gameTypes: [gameType],
    listening: isListeningEdition() ? { isOn: true } : undefined,
  }
  // Which form a question takes is left to chance, so a probe looks for it among forty. The deck
  // and its seeded generator are made once, before these rounds, rather than starting anew in
  // each.
  return Array.from({ length: 40 }, () => askCards([word(1)], 1, asking)[0]!)
}

const frontsOf = (questions: ReturnType<typeof askWord>) =>
  questions.flatMap(question => ('front' in question ? question.front : []))

// A row has the switch, the end of the test's title, the probe, and what it finds in the general
// and in the listening edition. `content` is no key of an edition: it marks differences that come
// from the content and that no switch can turn.
test.each<
  [keyof Edition | 'content', string, () => unknown, inGeneral: unknown, inListening: unknown]
>([
  [
    'appMode',
    'asks some words by their sound alone',
    () => frontsOf(askWord(3)).some(({ isHeard }) => isHeard),
    false,
    true,
  ],
  [
    'appMode',
    'asks some words backwards',
    () => frontsOf(askWord(3)).some(({ text }) => text === 'answer 1'),
    false,
    true,
  ],
  [
    'appMode',
    'has the word itself written, and not what it means',
    () => askWord(4).flatMap(question => ('answer' in question ? question.answer : []))[0],
    'answer 1',
    'question 1',
  ],
  ['hasExamScore', 'has a score', () => scoreTable(appId()).size > 0, false, true],
  [
    'examTips',
    'has advice for its topics',
    async () => (await tipsPage('5676619362467840')) !== undefined,
    false,
    true,
  ],
  [
    'content',
    'asks what is heard in a row with other questions',
    async () => (await firstGame()).some(question => 'front' in question && question.front.isHeard),
    false,
    true,
  ],
  [
    'hasExamScore',
    'asks its questions as they are, whatever games were chosen',
    async () => {
      settings().gameTypes = [GameType.statement]
      return (await firstGame()).some(({ kind }) => kind === 'statement')
    },
    true,
    false,
  ],
  [
    'letsChooseCount',
    'leaves the number of questions to the topic',
    async () => {
      // `firstTopic` only returns a topic with more than 5 cards, so 5 is a real limit here and
      // not merely all there is. The listening edition ignores it and asks 6.
      settings().numberQuestion = 5
      return (await firstGame()).length
    },
    5,
    6,
  ],
  [
    'nestsContent',
    'lists a topic’s cards under its childIds',
    async () => {
      const topic = await firstTopic()
      return String(cardParentIds(topic)) === String(topic.childIds)
    },
    true,
    false,
  ],
  [
    'nestsContent',
    'orders topics by priority',
    async () => {
      // Priority and order index contradict each other on purpose: the first gives 1, 2 and the
      // second 2, 1, so the result tells which of them was used.
      const roots = [
        Topic.create({ id: '1', parentId: '9', priority: 1, orderIndex: 2, database: 2 }),
        Topic.create({ id: '2', parentId: '9', priority: 2, orderIndex: 1, database: 2 }),
      ]
      await databases().content.store(Topic).save(roots)
      const found = await loadChildTopics(Topic.create({ id: '9', database: 2 }))
      return found.map(({ id }) => id)
    },
    ['1', '2'],
    ['2', '1'],
  ],
  [
    'separatesLanguages',
    'shows of several languages the learner’s root alone',
    async () => {
      // The packed content has roots of its own, so the two added here are told apart by their
      // type when they are counted.
      const roots = [16, 21].map(languageId =>
        Topic.create({ id: `${languageId}`, parentId: appId(), type: 11, languageId }),
      )
      await databases().content.store(Topic).save(roots)
      return (await loadRootTopics()).filter(({ type }) => type === 11).length
    },
    1,
    2,
  ],
  [
    'hasFixedTopics',
    'asks the service for newer topics',
    async () => {
      await loadRootTopics()
      // The topics are returned without waiting for the request, so this polls for up to 100 ms.
      // `waitUntil` rejects when the time is over, which becomes the `false` that the general
      // edition expects.
      return vi.waitUntil(() => vi.mocked(ask).mock.calls.length > 0, 100).catch(() => false)
    },
    false,
    true,
  ],
  [
    'hasFixedTopics',
    'fetches courses and news',
    async () => {
      await fetchClasses()
      return vi.mocked(ask).mock.calls.map(([method]) => method)
    },
    [],
    ['getCourses', 'getNewsSince', 'getCourseCategories'],
  ],
  [
    'content',
    'comes in packages of which one is studied',
    async () => packagesOf(await loadRootTopics()).map(({ name }) => name),
    [],
    ['Listening', 'Reading', 'Words'],
  ],
])('%s decides whether the app %s', async (name, _what, look, inGeneral, inListening) => {
  const seen: unknown[] = []
  for (const edition of Object.values(editions)) {
    await enter(edition)
    seen.push(await look())
    restore()
  }
  expect(seen).toEqual([inGeneral, inListening])
  // Only a boolean can be taken over alone. Rows about the content, or about a setting with
  // another type of value, end with the comparison of the two editions.
  if (name === 'content' || typeof general[name] !== 'boolean') return
  await enter(listening, { [name]: general[name] })
  expect(await look(), 'with this switch alone').toEqual(inGeneral)
})

test('each exam has advice for its own topics', async () => {
  const photographs = '5676619362467840'
  const [speaking, writing] = ['5744850527846400', '6225774658977792']
  // The table above finds advice for the photographs in the listening edition. With the tips of
  // the other exam it is gone, and the other two topics have theirs instead.
  restore = useEdition({ ...listening, examTips: 'ielts' })
  expect(await tipsPage(speaking)).toContain('IELTS Speaking</b>')
  expect(await tipsPage(writing)).toContain('<p>♦ an introduction')
  expect(await tipsPage(photographs)).toBeUndefined()
  restore()
  restore = useEdition(listening)
  expect(await tipsPage(speaking)).toBeUndefined()
})

test('another usual word is right when it is typed, and no wrong choice', async () => {
  await enter(general)
  const brazilian = 65
  settings().nativeLangId = brazilian
  const ids = ['🐁', '🐀', '🐄'].map(picture => String(mediaIdOf(picture)))
  const words = await vocabulary.cards(ids)
  const mouse = words.find(({ frontText }) => frontText === 'mouse')!
  const judge = (text: string) =>
    spelling.judge(typedQuestion(mouse), { text, isSent: true })?.right
  expect(['camundongo', 'rato', 'vaca'].map(judge)).toEqual([true, true, false])
  // The deck has three words, but only two become choices. The third would show a word that is
  // also accepted for the mouse, as `judge` has just confirmed for "rato".
  const [question] = askCards([mouse], 1, deck(words, seeded()))
  const choices = question?.kind === 'choice' ? question.choices : []
  expect(choices.map(({ text }) => text).sort()).toEqual(['camundongo', 'vaca'])
})

test('a challenge has all its questions, and none needs the language of another player', async () => {
  for (const edition of Object.values(editions)) {
    await enter(edition)
    const quizzes = await drawQuizzes(await drawCards(30), 10)
    expect(quizzes).toHaveLength(10)
    // A quiz without words has to have a picture, as there would be nothing to ask otherwise.
    // `every` also holds for an empty list, so a draw without such quizzes passes.
    const pictured = quizzes.filter(({ questionText }) => !questionText)
    expect(pictured.every(({ questionImage }) => questionImage)).toBe(true)
    restore()
  }
})
