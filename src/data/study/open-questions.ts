import { type CardProgress, KeptText, type Topic } from '../../../shared/records'
import { CardType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { among } from '../../storage/store'
import { cardParentIds, loadCardLists } from '../content/topics'
import { learner } from '../learner/learner'

// Learners can leave a test and go on with it later. One that was answered whole begins anew.

const markOf = ({ id }: Topic) => `${learner().kept.idOf('test')} ${id}`

/** Answers of older apps may have no time. */
const lastAnswerTo = ({ answerTimes, history }: Partial<CardProgress> = {}) =>
  history?.length ? answerTimes?.at(-1) || 1 : 0

/** If the test was answered whole, remembers on this device that it begins again with the answer at this time. */
export async function beginAgain(test: Topic, time: number) {
  if ((await testStandings([test])).get(test)!.open.length) return
  const content = String(time - 1)
  await learner().kept.store.save([KeptText.create({ id: markOf(test), content })])
}

/** How far the learner has come with a test since it was begun. */
export interface TestStanding {
  /** What is left. The questions of a passage count as one, which is open until the last of them is answered. */
  readonly open: readonly Id[]
  /** Whether anything was answered, if only one question of a passage. */
  readonly isBegun: boolean
}

export async function testStandings(tests: readonly Topic[]): Promise<Map<Topic, TestStanding>> {
  if (!tests.length) return new Map()
  const { boxes, kept, progress } = learner()
  const [lists, ignored, begun] = await Promise.all([
    loadCardLists(tests),
    boxes.ignored(),
    kept.store.load(among('id'), [tests.map(markOf)]),
  ])
  const answers = await progress.ofCards(lists.flatMap(({ cardIds }) => cardIds))
  const found = tests.map(test => {
    const mark = Number(begun.find(({ id }) => id === markOf(test))?.content ?? 0)
    // The device's clock may have been wrong then.
    const since = mark > Date.now() ? 0 : mark
    const parents = cardParentIds(test)
    const own = lists.flatMap(({ cardIds, parentId }) =>
      parents.includes(parentId) ? cardIds : [],
    )
    const left = own.filter(id => lastAnswerTo(answers.get(id)) <= since)
    const open = left.filter(id => !ignored.has(id))
    return { test, since, open, hasAnswers: left.length < own.length }
  })
  const waiting = found.flatMap(({ open, hasAnswers }) => (hasAnswers ? [] : open))
  const inPassages = waiting.length
    ? await progress.load(`cardType = ${CardType.part} AND ${among('realParentId')}`, [waiting])
    : []
  return new Map(
    found.map(({ test, since, open, hasAnswers }) => {
      const isOfTest = ({ realParentId }: CardProgress) => open.includes(realParentId!)
      const hasBegunPassage = inPassages.some(part => isOfTest(part) && lastAnswerTo(part) > since)
      return [test, { open, isBegun: hasAnswers || hasBegunPassage }]
    }),
  )
}
