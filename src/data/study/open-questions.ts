import { type CardProgress, KeptText, type Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { among } from '../../storage/store'
import { cardParentIds, loadCardLists } from '../content/topics'
import { learner } from '../learner/learner'

// Learners can leave a test and go on with it later. One that was answered whole begins anew.

function markOf({ id }: Topic) {
  const { appId, userId } = learner().owner
  return `test ${appId} ${userId} ${id}`
}

const marks = () => learner().owner.databases.learner.store(KeptText)

/** Answers of older apps may have no time. */
const lastAnswerTo = ({ answerTimes, history }: Partial<CardProgress> = {}) =>
  history?.length ? answerTimes?.at(-1) || 1 : 0

/** Remembers on this device that the learner begins the test again. */
export const beginAgain = (test: Topic) =>
  marks().save([KeptText.create({ id: markOf(test), content: String(Date.now()) })])

/**
 * The questions of each test that the learner hasn't answered since it was begun. Those of a text count as one, which is
 * open until the last of them is answered.
 */
export async function openQuestions(tests: readonly Topic[]): Promise<Map<Topic, Id[]>> {
  if (!tests.length) return new Map()
  const { boxes, progress } = learner()
  const [lists, ignored, begun] = await Promise.all([
    loadCardLists(tests),
    boxes.ignored(),
    marks().load(among('id'), [tests.map(markOf)]),
  ])
  const answers = await progress.ofCards(lists.flatMap(({ cardIds }) => cardIds))
  return new Map(
    tests.map(test => {
      const mark = Number(begun.find(({ id }) => id === markOf(test))?.content ?? 0)
      // The device's clock may have been wrong then.
      const since = mark > Date.now() ? 0 : mark
      const isOpen = (id: Id) => lastAnswerTo(answers.get(id)) <= since
      const parents = cardParentIds(test)
      const own = lists.flatMap(({ cardIds, parentId }) =>
        parents.includes(parentId) ? cardIds : [],
      )
      return [test, own.filter(id => !ignored.has(id) && isOpen(id))]
    }),
  )
}
