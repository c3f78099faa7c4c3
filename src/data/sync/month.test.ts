/*
 * Simulates a month of learning on two devices that share one server, and compares what each shows
 * with numbers worked out independently from a plain list of answers. `openStudent` wraps a device
 * with the actions of a learner and with `look`, which gathers the results. While the test plays,
 * it notes answers in `given`, own cards in `own` and removed content in `missing`; `follow`
 * derives the expected results from these alone. A seeded generator makes the choices, and both
 * devices share one simulated clock. `ownTopicId` is module state, so it has to be set before a
 * student uses own cards.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { groupBy } from '../../../shared/basics/group'
import { newOwnId } from '../../../shared/basics/own-ids'
import { newUuid } from '../../../shared/basics/uuid'
import type { Edition } from '../../../shared/editions/edition'
import { general } from '../../../shared/editions/general'
import { listening } from '../../../shared/editions/listening'
import type { Answer, GameLog } from '../../../shared/learning/game-log'
import { learntPercent } from '../../../shared/learning/learnt'
import { CardType, GameType, Skill, SourceCode, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { seeded } from '../../games/testing/fixtures'
import { form, openDevice } from '../testing/device'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

/**
 * Also the span that `look` goes back in the calendar, so even on the last day the first day of
 * the run is still included.
 */
const days = 30
/** The topic that the learner has made. */
let ownTopicId: Id
/**
 * The first folder's tests are the listening ones, and the order matters: `score` lists the
 * listening result before the reading result, and `follow` builds its pair by mapping over this
 * array.
 */
const parts = ['11', '12']
/** Two tests for each of two parts of the exam, the second part with a passage. */
const topics = parts.flatMap((folder, part) =>
  [1, 2].map(number => ({ id: `${folder}0${number}`, folder, isHeard: part === 0 })),
)
/**
 * Ids grow by suffix, so that a parent's id begins each child's. Topic 1201 has cards 120100 to
 * 120105; the first of them is a passage, with the questions 1201001 to 1201003. Topics of folder
 * 11 have no passages.
 */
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
  // Port 0 lets the operating system choose a free port, so test files running side by side don't
  // collide.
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

  return {
    ...device,
    /** Replaces the content, without these cards. */
    async setContent(missing: ReadonlySet<Id>) {
      // Only the six cards directly below each topic can be missing. The questions of a passage
      // are added further down from the passages that remain, so they go together with their
      // passage.
      const cards = topics.flatMap(cardsOf).filter(({ id }) => !missing.has(id))
      const listOf = (parentId: Id) => cards.filter(card => card.parentId === parentId)
      const passages = cards.filter(({ hasChild }) => hasChild)
      // The removals come first, as cards of the previous content would otherwise stay although
      // they are in `missing` now. `CardData` needs no removal, because the same four topic ids
      // are written each time.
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
              childIds: edition.nestsContent ? [id] : listOf(id).map(card => card.id),
              totalCardNum: listOf(id).length,
              examCardNum: 50,
            }),
          ),
        ]),
        content
          .store(CardData)
          .saving(
            topics.map(({ id }) =>
              CardData.create({ id, parentId: id, cardIds: listOf(id).map(card => card.id) }),
            ),
          ),
      )
      await followContent()
    },
    followContent,
    ownCards: () => learner().ownCards.load('parentId = ?', [ownTopicId]),
    /** Adds or corrects own cards, or deletes them. */
    async changeOwn(ids: readonly Id[], status = 1) {
      const { appId, userId } = learner().owner
      const lastUpdate = Date.now()
      // Both devices may do this before they have heard of each other. They use the same
      // `ownTopicId`, so the result is one topic and not two.
      if (!(await learner().ownTopics.load()).length) {
        const type = TopicType.own
        const parentId = AppConstants.myDataRootId
        const topic = { id: ownTopicId, userId, appId, type, parentId, name: 'Mine', lastUpdate }
        await learner().ownTopics.save(Topic.create(topic))
      }
      const about = { parentId: ownTopicId, userId, lastUpdate, status }
      await learner().ownCards.save(...ids.map(id => Card.create({ id, ...about })))
    },
    /** The questions that this device asks for in a review, passages with theirs. */
    async due() {
      const found = await learner().due.cards(Day.add(Date.now(), 1))
      return found.map(({ cardId, cardType, dataType, realParentId }) => ({
        id: cardId!,
        parentId: realParentId!,
        hasChild: cardType === CardType.passage ? 1 : 0,
        database: dataType,
      }))
    },
    keep: (log: GameLog) => practice.keepAnswers(log, 0),
    record: (log: GameLog) => practice.record(log),
    /** Everything that follows from the answers. */
    async look() {
      const { days: calendar, histories, profiles, progress, statistics } = learner()
      const today = Day.start(Date.now())
      const first = Day.add(today, -days)
      // Turns day times into numbers like 20240305, the form in which `follow` keeps its dates, so
      // that the two objects can be compared directly.
      const numbered = (counts: ReadonlyMap<number, number>) =>
        Object.fromEntries([...counts].map(([day, count]) => [Day.number(day), count]))
      // A topic without cards is left out. This drops the own topic once its last card is deleted,
      // just as `follow` does when `own` is empty.
      const shown = (await loadTopics([...topics.map(({ id }) => id), ownTopicId])).filter(
        ({ totalCardNum }) => totalCardNum > 0,
      )
      const counted = await statistics.about('content')
      const last = await progress.lastAnswers()
      // Flattens the groups and sorts the ids, because only the membership is compared and not the
      // order.
      const listed = (lists: typeof last.right) => lists.flatMap(([, ids]) => ids).sort()
      const exam = await examScores()
      return {
        percents: Object.fromEntries(
          shown.map(({ id, progress }) => [id, progress?.progress ?? 0]),
        ),
        boxes: Object.fromEntries(
          (await progress.load()).map(({ boxNum, cardId }) => [cardId, boxNum]),
        ),
        due: numbered(await learner().due.count(Day.add(today, 200))),
        studied: Object.fromEntries(
          [...(await calendar.studied(first))].map(([day, { practised, reviewed }]) => [
            Day.number(day),
            { practised, reviewed },
          ]),
        ),
        score: exam && [exam.score.listeningCorrect, exam.score.readingCorrect],
        lastRight: listed(last.right),
        lastWrong: listed(last.wrong),
        answered: counted.map(one => [one.topicId, one.answerNum, one.correctNum].join(' ')).sort(),
        points: (await profiles.current())?.experience,
        games: (await histories.load()).length,
      }
    },
  }
}

type Student = Awaited<ReturnType<typeof openStudent>>

interface Given extends Answer {
  readonly game: string
  /** The date where the learner was, like 20240305. */
  readonly date: number
}

/**
 * Days until the next review, by box number. Boxes run from 1 to 5, so the entry at index 0 isn't
 * reached. A first right answer leads to box 2 and thus to a review three days later.
 */
const intervals = [1, 1, 3, 10, 50, 100]
/**
 * Goes through `Day` instead of adding to the number, since 20260331 plus one day has to become
 * 20260401.
 */
const dateAfter = (date: number, days: number) => Day.number(Day.add(Day.ofNumber(date), days))
const byTime = (a: Given, b: Given) => a.time - b.time

/** What follows from a plain list of all answers, on whichever device and in whatever order they arrived. */
function follow(
  given: readonly Given[],
  hasScore: boolean,
  own: ReadonlySet<Id>,
  missing: ReadonlySet<Id>,
) {
  // Has to come first: the code below takes `at(-1)` for the latest answer and `[0]` for the
  // earliest, and the box depends on the order. The copy leaves the caller's list as it was.
  const answers = [...given].sort(byTime)
  const ofCard = groupBy(answers, ({ cardId }) => cardId)
  const today = Day.number(Date.now())
  const isOwn = ({ database }: Given) => database === SourceCode.own
  // Own cards are listed while they exist, content cards while they are missing, hence the
  // opposite tests.
  const isThere = (one: Given) => (isOwn(one) ? own.has(one.cardId) : !missing.has(one.cardId))
  // A right answer moves a card up by one box, to 5 at most, and a wrong one sends it back to 1.
  // Right, right, wrong, right gives the boxes 2, 3, 1, 2.
  const boxAfter = (of: readonly Given[]) =>
    of.reduce((box, { right }) => (right ? Math.min(box + 1, 5) : 1), 1)
  const dueAfter = (of: readonly Given[]) => dateAfter(of.at(-1)!.date, intervals[boxAfter(of)]!)
  const partsIn = (passage: Id) => answers.filter(one => one.isPart && one.parentId === passage)
  // Counts different questions, however often each was answered. It is 0 for a card that isn't a
  // passage, which callers use to tell the two apart.
  const questionsIn = (passage: Id) => new Set(partsIn(passage).map(({ cardId }) => cardId)).size

  // Questions of a passage are left out, since they have no review date of their own; they follow
  // their passage.
  const cards = [...ofCard.values()].filter(([one]) => !one!.isPart)
  const learnt = new Map(
    cards.map(of => {
      const { cardId, game } = of.at(-1)!
      // Only questions from the game in which the passage was last answered count. Older results
      // for them don't add to its progress.
      const latest = new Map(
        partsIn(cardId)
          .filter(one => one.game === game)
          .map(({ cardId, right }) => [cardId, right]),
      )
      const known = [...latest.values()].filter(Boolean).length
      // With two of three questions right, the progress is about 66.7. For a single card this
      // divides zero by zero, but the NaN is dropped, as the next line then takes the other
      // branch.
      const passage = { cardType: CardType.passage, progress: (known * 100) / latest.size }
      const type = latest.size ? passage : { cardType: CardType.single, progress: 0 }
      return [cardId, { boxNum: boxAfter(of), ...type }]
    }),
  )
  const percentOf = (ids: readonly Id[]) => learntPercent(ids.length, ids, new Set(), learnt)

  const due: Record<number, number> = {}
  for (const of of cards) {
    if (!isThere(of[0]!)) continue
    // A card that is overdue counts for today, not for the day it was missed.
    const date = Math.max(dueAfter(of), today)
    // A passage counts once for each of its questions, and any other card once.
    due[date] = (due[date] ?? 0) + (questionsIn(of[0]!.cardId) || 1)
  }
  const studied: Record<number, { practised: number; reviewed: number }> = {}
  for (const of of ofCard.values()) {
    const { cardId, isPart, parentId } = of[0]!
    // A passage is represented in the calendar by its questions, so its own answer isn't counted
    // as well.
    if (!isPart && questionsIn(cardId)) continue
    // Whether a question counts as reviewed depends on when its passage was due, so the passage's
    // answers are looked up.
    const decides = isPart ? ofCard.get(parentId)! : of
    // The set makes a card count once a day, even if it was answered in several games.
    for (const date of new Set(of.map(one => one.date))) {
      studied[date] ??= { practised: 0, reviewed: 0 }
      const day = studied[date]
      day.practised++
      // Only answers of earlier days decide. A card first answered rightly on 20260310 is due on
      // 20260313: practising it on the 12th adds to `practised` alone, on the 13th to `reviewed`
      // too. The first day isn't a review.
      const before = decides.filter(one => one.date < date)
      if (before.length && dueAfter(before) <= date) day.reviewed++
    }
  }
  // The better of the folder's two tests counts. Only the first answer to each question matters,
  // so later corrections don't raise the score. With nothing missing, a test can reach 6 in folder
  // 11, and 8 in folder 12, where the passage gives way to its three questions.
  const rightIn = (folder: Id) =>
    Math.max(
      ...topics
        .filter(topic => topic.folder === folder)
        .map(topic => {
          const left = cardsOf(topic).filter(({ id }) => !missing.has(id))
          const asked = left.flatMap(({ hasChild, id }) => (hasChild ? partsOf(id) : [{ id }]))
          return asked.filter(({ id }) => ofCard.get(id)?.[0]?.right).length
        }),
    )
  // Deleted own cards disappear from these lists, but content cards stay even while they are
  // missing.
  const listed = (isRight: boolean) =>
    cards
      .map(of => of.at(-1)!)
      .filter(one => one.right === isRight && (own.has(one.cardId) || !isOwn(one)))
      .map(({ cardId }) => cardId)
      .sort()
  const whole = answers.filter(({ isPart }) => !isPart)
  const games = [...groupBy(given, ({ game }) => game).values()]
  return {
    percents: Object.fromEntries([
      ...topics.map(topic => {
        const ids = cardsOf(topic).map(({ id }) => id)
        return [topic.id, percentOf(ids.filter(id => !missing.has(id)))]
      }),
      ...(own.size ? [[ownTopicId, percentOf([...own])]] : []),
    ]),
    boxes: Object.fromEntries([...ofCard].map(([id, of]) => [id, boxAfter(of)])),
    due,
    studied,
    score: hasScore ? parts.map(rightIn) : undefined,
    lastRight: listed(true),
    lastWrong: listed(false),
    answered: [...groupBy(whole, ({ topicId }) => topicId)]
      .map(([id, of]) => [id, of.length, of.filter(({ right }) => right).length].join(' '))
      .sort(),
    points: games.reduce((sum, of) => {
      // A later entry replaces an earlier one with the same key, so if a card occurs twice in a
      // game, only its last points count.
      const last = new Map(of.map(({ cardId, points }) => [cardId, points!]))
      return sum + [...last.values()].reduce((a, b) => a + b, 0)
    }, 0),
    games: games.length,
  }
}

const zone = process.env.TZ
const first = Number(process.env.SEED || 1)
const count = Number(process.env.SEEDS || 2)
/**
 * Odd seeds use the listening edition and even ones the general edition, so the default seeds 1
 * and 2 cover both.
 */
const months = Array.from({ length: count }, (_, at) => first + at).map(
  seed => [seed, [general, listening][seed % 2]!] as const,
)
/** The last two change their clocks in this month, one of them at midnight. */
const zones = ['America/Los_Angeles', 'Asia/Tokyo', 'Europe/Berlin', 'Asia/Beirut']

test.each(months)(
  'the numbers of a month on two devices follow from a plain list of all answers (SEED=%d)',
  async (seed, edition) => {
    const random = seeded(seed * 7919)
    const pick = (count: number) => Math.floor(random() * count)
    // Has to be set before the next line, where `new Date` reads nine o'clock as local time. The
    // month index 2 is March, so the run goes from 10 March to 8 April.
    process.env.TZ = zones[pick(zones.length)]
    // Only `Date` is faked, so real timers and network calls go on. The simulated clock stands
    // still until `setSystemTime` moves it.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 10, 9) })
    onTestFinished(() => {
      vi.useRealTimers()
      process.env.TZ = zone
    })
    ownTopicId = newOwnId()
    const [phone, tablet] = [await openStudent(edition), await openStudent(edition)]
    const both = [phone, tablet]
    for (const device of both) device.goOnline(true)
    // The seeds share one server, so each needs an account name of its own.
    const account = `month_${seed}`
    await phone.signUp({ ...form, account })
    await tablet.signIn(account, form.password)

    let missing: ReadonlySet<Id> = new Set()
    for (const device of both) await device.setContent(missing)
    // Holds games that are still open as well; these are filtered out at each meeting.
    const given: Given[] = []
    // True for a card that exists and false for one that was deleted.
    const own = new Map<Id, boolean>()
    /** Games that were left open, with the day on which their learner comes back. */
    const open = new Map<Student, { log: GameLog; until: number }>()

    interface Asked {
      readonly id: Id
      readonly parentId: Id
      readonly hasChild?: number
      readonly database?: number
    }
    function answer({ id, parentId, hasChild, database = SourceCode.content }: Asked): Answer[] {
      const answerTo = (cardId: Id, of: Id, isPart?: true): Answer => {
        // Moves the clock by at least a second, so that no two answers of a game share a time and
        // their order is certain.
        vi.setSystemTime(Date.now() + 1000 + pick(60_000))
        const right = random() < 0.75
        return {
          cardId,
          parentId: of,
          topicId: parentId,
          database,
          gameType: GameType.choice,
          skill: Skill.reading,
          right,
          points: right ? 3 : 1,
          time: Date.now(),
          isPart,
        }
      }
      // The questions come before the passage itself, whose result is drawn separately. They name
      // the passage as their parent but keep the topic's id.
      const about = hasChild ? partsOf(id).map(part => answerTo(part.id, id, true)) : []
      return [...about, answerTo(id, parentId)]
    }
    async function choose(device: Student): Promise<readonly Asked[]> {
      // Four in ten games take up to eight due cards, and the next 15 percent about half of the
      // own cards. The rest, and games that find no own cards, take content from one topic. The
      // result can be empty, and `play` then records nothing.
      const kind = random()
      if (kind < 0.4) return (await device.due()).slice(0, 8)
      const cards = await device.ownCards()
      if (kind < 0.55 && cards.length) {
        const about = { parentId: ownTopicId, database: SourceCode.own }
        return cards.map(({ id }) => ({ id: id!, ...about })).filter(() => random() < 0.5)
      }
      const left = cardsOf(topics[pick(topics.length)]!).filter(({ id }) => !missing.has(id))
      return left.filter(() => random() < 0.6)
    }
    async function play(device: Student, day: number) {
      const isReview = random() < 0.4
      const asked = await choose(device)
      const answers = asked.flatMap(answer)
      if (!answers.length) return
      const { appId, userId } = device.learner().owner
      const topicIds = [...new Set(answers.map(({ topicId }) => topicId))]
      // A log names a single topic only if all answers belong to it and the game isn't a review.
      const topicId = isReview || topicIds.length > 1 ? undefined : topicIds[0]
      const id = `${topicId ? 'game' : 'review'} ${newUuid()}`
      const log = { id, userId, appId, topicId, topicIds, answers }
      const date = Day.number(Date.now())
      // The date is fixed when the learner answers. A game that is kept open and recorded days
      // later still has to count for this day.
      given.push(...answers.map(one => ({ ...one, game: id, date })))
      if (random() < 0.15) {
        await device.keep(log)
        // The game stays open for one to four days: if left on day 5, it is taken up on day 6 to 9
        // at the earliest.
        open.set(device, { log, until: day + 1 + pick(4) })
      } else await device.record(log)
    }
    async function changeOwnCards(device: Student) {
      const cards = await device.ownCards()
      const [one] = cards.length ? [cards[pick(cards.length)]!.id!] : []
      const ids = one && random() < 0.5 ? [one] : Array.from({ length: 1 + pick(3) }, newOwnId)
      // Only an existing card can be deleted. New ids never equal `one`, and when there are no
      // cards `one` is undefined.
      const isDeleted = ids[0] === one && random() < 0.6
      vi.setSystemTime(Date.now() + 1000)
      await device.changeOwn(ids, isDeleted ? -1 : 1)
      // A device that hasn't heard of a deletion may still correct the card. This then sets it
      // back to true, as the latest change counts.
      for (const id of ids) own.set(id, !isDeleted)
    }
    /** The learner comes back to a game, or finds that the app was closed. */
    async function leave(device: Student) {
      const { log } = open.get(device)!
      open.delete(device)
      // Both ways have to save the same answers, so `follow` makes no difference between them.
      await (random() < 0.5 ? device.record(log) : device.recordLostGame())
    }

    const morning = Date.now()
    let meetings = 0
    for (let day = 0; day < days; day++) {
      vi.setSystemTime(Day.add(morning, day) + 9 * 3_600_000)
      if (random() < 0.1) {
        missing = new Set(topics.flatMap(cardsOf).flatMap(({ id }) => (random() < 0.1 ? id : [])))
        // Only one device gets the new content now. The other keeps the old until the next
        // meeting, so meanwhile they may play with different cards.
        await both[pick(2)]!.setContent(missing)
      }
      for (const device of both) device.goOnline(random() < 0.5)
      for (let game = pick(6); game > 0; game--) {
        const device = both[pick(2)]!
        const left = open.get(device)
        // A device with an open game does nothing until that day; the turn is used up all the
        // same.
        if (left && left.until > day) continue
        if (left) await leave(device)
        await (random() < 0.15 ? changeOwnCards(device) : play(device, day))
        if (random() < 0.3) await device.learner().synchronise()
      }
      // The devices meet on days 2, 5, 8 and so on up to 29, ten times in all. The second
      // condition keeps a meeting on the last day, whatever the value of `days`.
      if (day % 3 < 2 && day < days - 1) continue
      for (const device of both) {
        device.goOnline(true)
        await device.setContent(missing)
      }
      // The phone goes twice: the tablet can fetch what the phone has sent, but the phone gets the
      // tablet's answers only after the tablet's turn.
      for (const device of [phone, tablet, phone]) {
        await device.rest()
        await device.learner().synchronise()
      }
      // The app does so whenever answers have arrived.
      for (const device of both) await device.followContent()
      meetings++
      // Answers of open games aren't saved yet, so they mustn't show in the expected numbers.
      const unsaved = new Set([...open.values()].map(({ log }) => log.id))
      const left = new Set([...own].flatMap(([id, isLeft]) => (isLeft ? id : [])))
      const saved = given.filter(({ game }) => !unsaved.has(game))
      const expected = follow(saved, edition === listening, left, missing)
      for (const device of both) {
        expect(await device.look(), `day ${day}, ${process.env.TZ}`).toEqual(expected)
      }
    }
    expect(meetings).toBeGreaterThan(5)
  },
)
