import sqlite3InitModule, { type Database } from '@sqlite.org/sqlite-wasm'
import { vi } from 'vitest'
import { AppConstants } from '../../../shared/basics/constants'
import { newUuid } from '../../../shared/basics/uuid'
import type { Edition } from '../../../shared/editions/edition'
import type { Card, Topic as TopicRecord } from '../../../shared/records'
import { GameType, Skill, SourceCode } from '../../../shared/records/codes'

export const topicId = '5000000000000001'
const parentId = '5000000000000002'
/** The cards of the single topic that each device has. */
export const cardIds = Array.from({ length: 12 }, (_, index) => String(6000000000000000 + index))

/** A filled registration form. */
export const form = {
  account: 'lan_anh',
  password: 'geheim12',
  confirmation: 'geheim12',
  name: 'Lan Anh',
  email: 'lan@example.org',
}

/** The files of a device, which outlive the app. */
const newStorage = async () => ({
  sqlite3: await sqlite3InitModule(),
  files: new Map<string, Database>(),
})
export type DeviceStorage = Awaited<ReturnType<typeof newStorage>>

/**
 * Opens the whole app with its own modules, so that it shares no state with other devices. With the `storage` of a
 * device, it is opened there once more, as after an update.
 */
export async function openDevice(address: string, storage?: DeviceStorage, edition?: Edition) {
  vi.resetModules()
  if (edition) (await import('./edition')).useEdition(edition)
  const phone = await standInForPhone()
  const service = await connectTo(address)
  const kept = storage ?? (await newStorage())
  const databases = await openDatabases(kept)
  const account = await openAccount()
  return {
    ...phone,
    ...service,
    storage: kept,
    databases,
    ...account,
    ...(await openGames()),
    ...(await openOwnTopics()),
    ...(await openProgress(databases)),
  }
}

/** What the app finds on a phone, and whom it speaks to. */
async function standInForPhone() {
  const [{ network }, { notifications }, { preferences }, { fire }, { panels }, { setUi }] =
    await Promise.all([
      import('../../device/network'),
      import('../../device/notifications'),
      import('../../device/preferences'),
      import('../../core/events'),
      import('../../core/panels'),
      import('../../core/ui'),
    ])
  const { text } = await import('../../../shared/texts')
  const kept = new Map<string, string>()
  vi.spyOn(preferences, 'get').mockImplementation(async key => kept.get(key) ?? '')
  vi.spyOn(preferences, 'set').mockImplementation(async (key, value) => void kept.set(key, value))
  const online = vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  let notices: { time: number; title: string }[] = []
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  vi.spyOn(notifications, 'replaceAll').mockImplementation(async (_, next) => {
    notices = next
  })
  const said: string[] = []
  let answer = 0
  setUi({
    toast: text => said.push(text),
    ask: async ({ title, text }) => {
      said.push(title ?? text)
      return answer
    },
    loading: () => () => {},
  })
  panels.signInAgain = () => void said.push(text('sessionEnded'))
  return {
    said,
    answerWith: (button: number) => {
      answer = button
    },
    goOnline: (isOnline: boolean) => online.mockReturnValue(isOnline),
    /** What happens when the network is available again. */
    hearOfNetwork: () => fire('OnlineAgainEvent'),
    /** The scheduled reminders: days from today, hour and text. */
    reminders: () =>
      notices.map(({ time, title }) => [
        new Date(time).getDate() - new Date().getDate(),
        new Date(time).getHours(),
        title,
      ]),
  }
}

async function connectTo(address: string) {
  const [{ appId }, { ask, connect, loadFormat }, { connection }] = await Promise.all([
    import('../../core/edition'),
    import('../../remote'),
    import('../../remote/connection'),
  ])
  // Later, it would come with the modules of another device.
  await loadFormat()
  let repliesLost = 0
  let losing = ''
  let delayMs = 0
  let underWay = 0
  connect({
    base: `${address}/`,
    async fetch(url, request) {
      underWay++
      try {
        const response = await fetch(url, request)
        if (delayMs) await new Promise(resolve => setTimeout(resolve, delayMs))
        if (String(request.body).includes(losing) && repliesLost-- > 0)
          throw new TypeError('The connection broke')
        return response
      } finally {
        underWay--
      }
    },
  })
  return {
    session: () => connection.session,
    /** Goes on with another process of the service. */
    use: (address: string) => connect({ base: `${address}/` }),
    /** Whether a session can read an account. */
    isOpen(session: string, userId: string) {
      const asked = ask('getUserInfoForDevice', { userId, appId: appId() }, { session })
      return asked.then(
        () => true,
        () => false,
      )
    },
    /** The service carries out the next requests, or those of a method, but their responses are lost. */
    loseReplies: (count: number, method = '') => {
      repliesLost = count
      losing = method
    },
    /** How long each response is on its way. */
    delayReplies: (ms: number) => {
      delayMs = ms
    },
    /** Waits until nothing runs in the background. */
    async rest() {
      for (let calm = 0; calm < 3; calm = underWay ? 0 : calm + 1) {
        await new Promise(resolve => setImmediate(resolve))
      }
    },
  }
}

/** Empty at first but for the content, which is a single topic. */
async function openDatabases({ files, sqlite3 }: DeviceStorage) {
  const [{ appId }, records, { createEngine }, { Databases }, { useDatabases }] = await Promise.all(
    [
      import('../../core/edition'),
      import('../../../shared/records'),
      import('../../storage/engine'),
      import('../../storage/store'),
      import('../sync/databases'),
    ],
  )
  const { Card, CardData, Topic } = records
  const databases = new Databases(
    createEngine(sqlite3, async ({ file }) => {
      const opened = files.get(file) ?? new sqlite3.oo1.DB(':memory:')
      files.set(file, opened)
      return opened
    }),
  )
  const { content } = databases
  const childIds = [parentId]
  await content.write(
    content
      .store(Topic)
      .saving([Topic.create({ id: topicId, parentId: appId(), childIds, totalCardNum: 12 })]),
    content.store(CardData).saving([CardData.create({ id: parentId, parentId, cardIds })]),
    content.store(Card).saving(cardIds.map(id => Card.create({ id, parentId }))),
  )
  useDatabases(databases)
  return databases
}

async function openAccount() {
  const [
    account,
    login,
    { signIn },
    { signUp },
    { updateAccount },
    { findLostAccount },
    core,
    { learner },
    { followOtherDevices },
  ] = await Promise.all([
    import('../account/account'),
    import('../account/login'),
    import('../account/sign-in'),
    import('../account/registration'),
    import('../account/changes'),
    import('../account/lost-account'),
    import('../../core/session'),
    import('../learner/learner'),
    import('../learner/other-devices'),
  ])
  const { settings } = await import('../../core/settings')
  await account.restoreUser()
  return {
    ...account,
    ...login,
    /** Signs in as the learner does, who goes on while the rest of the data is arriving. */
    enter: signIn,
    /** Signs in and waits until everything has arrived. */
    async signIn(...typed: Parameters<typeof signIn>) {
      const isDone = await signIn(...typed)
      await learner().synchronise()
      return isDone
    },
    signUp,
    updateAccount,
    findLostAccount,
    learner,
    followOtherDevices,
    isGuest: () => core.isGuest(),
    isLost: () => core.session().isLost,
    settings,
    hour: () => settings().hourPush,
    /** Another person takes over the device immediately, while requests may still be running. */
    leave: () => void core.beginAsGuest(),
    /** Closes and opens the app: only the databases remain. */
    reload: () => void core.beginSession(core.currentUser()),
  }
}

async function openGames() {
  const [{ appId }, { userId }, { recordLostGame }, { practice }] = await Promise.all([
    import('../../core/edition'),
    import('../../core/session'),
    import('../../games/playing/record'),
    import('../study/practice'),
  ])
  /** A game with some cards; 1 marks right answers. */
  const logOf = (answers: Record<number, 0 | 1>, timeOf = (_answer: number) => Date.now()) => ({
    id: newUuid(),
    userId: userId(),
    appId: appId(),
    topicIds: [topicId],
    topicId,
    answers: Object.entries(answers).map(([card, right], answer) => ({
      cardId: cardIds[Number(card)]!,
      database: SourceCode.content,
      topicId,
      parentId,
      gameType: GameType.choice,
      skill: Skill.reading,
      time: timeOf(answer),
      right: right === 1,
      points: right ? 3 : 1,
    })),
  })
  return {
    recordLostGame,
    /** `time` may differ between the answers. */
    async play(answers: Record<number, 0 | 1>, time?: number | ((answer: number) => number)) {
      const timeOf = typeof time === 'number' ? () => time : time
      await practice.record(logOf(answers, timeOf))
    },
    /** A game with the learner's own cards. */
    async playOwn(right: 0 | 1, ...cards: Card[]) {
      const topicId = cards[0]!.parentId!
      const [answer] = logOf({ 0: right }).answers
      const answers = cards.map(card => ({
        ...answer!,
        cardId: card.id!,
        database: card.database,
        topicId,
        parentId: topicId,
      }))
      await practice.record({ ...logOf({}), topicIds: [topicId], topicId, answers })
    },
    /** A game that is never finished. */
    async playOn(answers: Record<number, 0 | 1>) {
      const log = logOf(answers)
      for (const at of log.answers.keys()) {
        await practice.keepAnswers({ ...log, answers: log.answers.slice(0, at + 1) })
      }
    },
  }
}

async function openOwnTopics() {
  const [ownTopics, cardSets, { findCard }, { learner }] = await Promise.all([
    import('../content/own-topics'),
    import('../content/card-sets'),
    import('../content/cards'),
    import('../learner/learner'),
  ])
  return {
    ...ownTopics,
    ...cardSets,
    findCard,
    createTopic: (name: string) => ownTopics.createOwnTopic(name, AppConstants.myDataRootId),
    addCard: ownTopics.addOwnCard,
    async deleteCards({ id }: TopicRecord) {
      await ownTopics.deleteOwnCards(await learner().ownCards.load('parentId = ?', [id]))
    },
  }
}

/** What the learner has reached in the topic. */
async function openProgress(databases: Awaited<ReturnType<typeof openDatabases>>) {
  const [{ userId }, { learner }] = await Promise.all([
    import('../../core/session'),
    import('../learner/learner'),
  ])
  return {
    async mark(card: number, mark: 'bookmarked' | 'ignored') {
      await learner().boxes.toggle(mark, cardIds[card]!, parentId, SourceCode.content)
    },
    /** The stored progress, read directly from the database. */
    async readProgress() {
      const rows = await databases.learner.query(
        `SELECT cardId, boxNum, reviewDate FROM CardProgress WHERE userId = '${userId()}'`,
      )
      const boxes = cardIds.map(id => rows.find(({ cardId }) => cardId === id)?.boxNum ?? 0)
      const marks = await databases.learner.query(
        `SELECT cardIgnores FROM CardIdData WHERE userId = '${userId()}'`,
      )
      const ignored = marks.flatMap(({ cardIgnores }) => JSON.parse(String(cardIgnores)))
      const today = new Date().setHours(0, 0, 0, 0)
      const days = new Map<number, number>()
      for (const { cardId, reviewDate } of rows) {
        if (ignored.includes(cardId)) continue
        const day = Math.max(Number(reviewDate), today)
        days.set(day, (days.get(day) ?? 0) + 1)
      }
      return { boxes, due: [...days].sort(([a], [b]) => a - b).map(([, count]) => count) }
    },
    /** Everything that the learner sees of the topic. */
    async look() {
      const data = learner()
      const [boxes] = await data.boxes.sort([{ parentId, cardIds, database: SourceCode.content }])
      const due = await data.due.count(Date.now() + 200 * 86_400_000)
      const numbersOf = (ids: string[]) => ids.map(id => cardIds.indexOf(id)).sort((a, b) => a - b)
      return {
        boxes: [
          boxes!.cardBox0,
          boxes!.cardBox1,
          boxes!.cardBox2,
          boxes!.cardBox3,
          boxes!.cardBox4,
          [...boxes!.cardBoxn, ...boxes!.cardBoxm],
        ].map(numbersOf),
        bookmarks: numbersOf(boxes!.cardBookmarks),
        ignored: numbersOf(boxes!.cardIgnores),
        due: [...due].sort(([a], [b]) => a - b).map(([, count]) => count),
        answered: (await data.statistics.about('content')).map(({ answerNum, correctNum }) => [
          answerNum,
          correctNum,
        ]),
        points: (await data.profiles.current())?.experience,
        scores: (await data.histories.ofTopic(topicId)).length,
      }
    },
  }
}
