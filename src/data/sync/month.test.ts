import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { newOwnId } from '../../../shared/basics/own-ids'
import { newUuid } from '../../../shared/basics/uuid'
import type { Edition } from '../../../shared/editions/edition'
import { general } from '../../../shared/editions/general'
import { listening } from '../../../shared/editions/listening'
import type { Answer } from '../../../shared/learning/game-log'
import { standingIn } from '../../../shared/learning/topics'
import type { Card as CardRecord } from '../../../shared/records'
import { GameType, Skill, SourceCode, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { seeded } from '../../games/testing/fixtures'
import { form, openDevice } from '../testing/device'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const days = 30
/** The topic that the learner has made. */
let ownTopicId: Id
const parts = ['11', '12']
/** Two tests for each of two parts of the exam, the second part with a passage. */
const topics = parts.flatMap((folder, part) =>
  [1, 2].map(number => ({ id: `${folder}0${number}`, folder, isHeard: part === 0 })),
)
const cardsOf = ({ id, folder, isHeard }: (typeof topics)[number]) =>
  Array.from({ length: 6 }, (_, at) => ({
    id: `${id}0${at}`,
    parentId: id,
    frontSound: isHeard ? 'a.mp3' : '',
    hasChild: folder === '12' && at === 0 ? 1 : 0,
  }))
const partsOf = (passage: Id) => [1, 2, 3].map(at => ({ id: `${passage}${at}`, parentId: passage }))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
})
afterAll(() => server.close())

async function openStudent(edition: Edition) {
  const device = await openDevice(server.address, undefined, edition)
  const [
    { Card, CardData, Topic },
    { practice },
    { examScores },
    { loadTopics },
    { followContent },
    { appId },
  ] = await Promise.all([
    import('../../../shared/records'),
    import('../study/practice'),
    import('../study/exam'),
    import('../content/topics'),
    import('../study/reviews'),
    import('../../core/edition'),
  ])
  const { databases, learner } = device
  const { content } = databases

  /** Replaces the content, without these cards. */
  async function setContent(missing: readonly Id[] = []) {
    const cards = topics.flatMap(cardsOf).filter(({ id }) => !missing.includes(id!))
    const listOf = (parentId: Id) => cards.filter(card => card.parentId === parentId)
    const passages = cards.filter(({ hasChild }) => hasChild)
    await content.write(
      content.store(Card).removing('true'),
      content.store(Topic).removing('true'),
      content
        .store(Card)
        .saving(
          [...cards, ...passages.flatMap(({ id }) => partsOf(id))].map(card => Card.create(card)),
        ),
      content.store(Topic).saving([
        ...parts.map(id => Topic.create({ id, parentId: appId(), type: TopicType.tests })),
        ...topics.map(({ id, folder }) =>
          Topic.create({
            id,
            parentId: folder,
            type: TopicType.tests,
            childIds: edition.nestsContent ? [id] : listOf(id).map(card => card.id!),
            totalCardNum: listOf(id).length,
            examCardNum: 50,
          }),
        ),
      ]),
      content
        .store(CardData)
        .saving(
          topics.map(({ id }) =>
            CardData.create({ id, parentId: id, cardIds: listOf(id).map(card => card.id!) }),
          ),
        ),
    )
    await followContent()
  }

  return {
    ...device,
    setContent,
    ownCards: () => learner().ownCards.load('parentId = ?', [ownTopicId]),
    async changeOwn(...cards: readonly Partial<CardRecord>[]) {
      const { appId, userId } = learner().owner
      const topic = Topic.create({
        id: ownTopicId,
        userId,
        appId,
        type: TopicType.own,
        parentId: AppConstants.myDataRootId,
      })
      const lastUpdate = Date.now()
      if (!(await learner().ownTopics.load()).length) {
        await learner().ownTopics.save({ ...topic, name: 'Mine', lastUpdate })
      }
      await learner().ownCards.save(
        ...cards.map(card => Card.create({ ...card, parentId: ownTopicId, userId, lastUpdate })),
      )
    },
    async answer(topicId: Id, answers: readonly Answer[]) {
      const { appId, userId } = learner().owner
      await practice.record({ id: newUuid(), userId, appId, topicId, topicIds: [topicId], answers })
    },
    /** Everything that follows from the answers. */
    async look() {
      const { boxes, days: calendar, histories, profiles, progress, statistics } = learner()
      const today = Day.start(Date.now())
      const shown = await loadTopics([...parts, ...topics.map(({ id }) => id), ownTopicId])
      const lists = topics.map(one => ({
        parentId: one.id,
        cardIds: cardsOf(one).map(({ id }) => id!),
        database: SourceCode.content,
      }))
      return {
        standing: shown.map(topic => [topic.id, standingIn(topic), topic.progress?.passed ?? 0]),
        boxes: (await boxes.sort(lists)).map(sorted => [
          sorted.cardBox0.length,
          sorted.cardBox1,
          sorted.cardBox2,
          sorted.cardBox3,
          sorted.cardBox4,
          [...sorted.cardBoxn, ...sorted.cardBoxm].sort(),
        ]),
        due: [...(await progress.countDue(Day.add(today, 200)))].sort(([a], [b]) => a - b),
        studied: [...(await calendar.studied(Day.add(today, -days)))],
        exam: await examScores().then(exam => exam && [exam.score.score, exam.tests]),
        answered: (await statistics.about('content'))
          .map(one => [one.topicId, one.answerNum, one.correctNum].join(' '))
          .sort(),
        points: (await profiles.current())?.experience,
        games: (await histories.load()).length,
        history: (await progress.load())
          .map(({ cardId, history }) => `${cardId} ${history.join('')}`)
          .sort(),
      }
    },
  }
}

type Student = Awaited<ReturnType<typeof openStudent>>

const seed = Number(process.env.SEED || 1 + (Date.now() % 100_000))

test.each([general, listening])(
  'two devices that are often offline tell the same as a single one, for a month of $appName',
  async edition => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 10, 9) })
    ownTopicId = newOwnId()
    const random = seeded(seed)
    const pick = (count: number) => Math.floor(random() * count)
    const [phone, tablet, single] = [
      await openStudent(edition),
      await openStudent(edition),
      await openStudent(edition),
    ]
    const both = [phone, tablet]
    const all = [phone, tablet, single]
    for (const device of all) device.goOnline(true)
    const account = `month_${edition.contentFolder}`
    await phone.signUp({ ...form, account })
    await tablet.signIn(account, form.password)
    for (const device of all) await device.setContent()

    const answerTo = (cardId: Id, parentId: Id, more: Partial<Answer> = {}): Answer => {
      vi.setSystemTime(Date.now() + 1000 + pick(60_000))
      const right = random() < 0.75
      return {
        cardId,
        parentId,
        topicId: parentId,
        database: SourceCode.content,
        gameType: GameType.choice,
        skill: Skill.reading,
        right,
        points: right ? 3 : 1,
        time: Date.now(),
        ...more,
      }
    }
    async function play(device: Student) {
      const own = await device.ownCards()
      if (own.length && random() < 0.3) {
        const asked = own.filter(() => random() < 0.5).slice(0, 5)
        const answers = asked.map(({ id }) =>
          answerTo(id!, ownTopicId, { database: SourceCode.own }),
        )
        if (answers.length)
          for (const one of [device, single]) await one.answer(ownTopicId, answers)
        return
      }
      const topic = topics[pick(topics.length)]!
      const answers = cardsOf(topic)
        .filter(() => random() < 0.6)
        .flatMap(({ hasChild, id }) => {
          const given = hasChild
            ? partsOf(id!).map(part => answerTo(part.id!, id!, { topicId: topic.id, isPart: true }))
            : []
          return [...given, answerTo(id!, topic.id)]
        })
      if (answers.length) for (const one of [device, single]) await one.answer(topic.id, answers)
    }
    async function changeOwnCards(device: Student) {
      const [first] = random() < 0.3 ? await device.ownCards() : []
      const added = Array.from({ length: 1 + pick(4) }, () => ({ id: newOwnId() }))
      const changed = first ? [{ id: first.id, status: -1 }] : added
      for (const one of [device, single]) await one.changeOwn(...changed)
    }

    const morning = Date.now()
    let meetings = 0
    for (let day = 0; day < days; day++) {
      vi.setSystemTime(Day.add(morning, day) + 9 * 3_600_000)
      for (const device of both) device.goOnline(random() < 0.5)
      for (let game = pick(6); game > 0; game--) {
        const device = both[pick(2)]!
        await (random() < 0.15 ? changeOwnCards(device) : play(device))
        if (random() < 0.3) await device.learner().synchronise()
      }
      if (day % 3 < 2 && day < days - 1) continue
      for (const device of [phone, tablet, phone]) {
        device.goOnline(true)
        await device.rest()
        await device.learner().synchronise()
      }
      meetings++
      const expected = await single.look()
      for (const device of both) {
        expect(await device.look(), `day ${day}, SEED=${seed}`).toEqual(expected)
      }
    }
    expect(meetings).toBeGreaterThan(5)
    vi.useRealTimers()
  },
)
