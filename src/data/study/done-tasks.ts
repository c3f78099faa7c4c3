import type { Card } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { learner } from '../learner/learner'

const mostDoneTasks = 200

/** The last speaking and writing tasks that were done on this device, the latest at the end. */
export async function loadDoneTasks(): Promise<Id[]> {
  const done = await learner().kept.load('done tasks')
  return done ? done.split(' ') : []
}

export async function noteTask({ id }: Card) {
  const others = (await loadDoneTasks()).filter(other => other !== id)
  const content = [...others, id].slice(-mostDoneTasks).join(' ')
  await learner().kept.save('done tasks', content)
}

/** A task that is left with a text that the learner has begun isn't done. */
export async function leaveTask(task: Card) {
  if (!(await loadBegunTexts()).has(task.id!)) await noteTask(task)
}

/** The ids of the tasks, and of whatever else the learner writes about, where a text waits to be finished. */
export async function loadBegunTexts(): Promise<ReadonlySet<Id>> {
  const { draftSubjects } = await import('../people/unsent')
  return draftSubjects(learner().owner.userId)
}
