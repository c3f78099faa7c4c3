import { type Card, KeptText } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { learner } from '../learner/learner'

const mostDoneTasks = 200

function doneTasksId() {
  const { appId, userId } = learner().owner
  return `done tasks ${appId} ${userId}`
}

const store = () => learner().owner.databases.learner.store(KeptText)

/** The last speaking and writing tasks that were started on this device, the latest at the end. */
export async function loadDoneTasks(): Promise<Id[]> {
  const [kept] = await store().load('id = ?', [doneTasksId()])
  return kept?.content.split(' ') ?? []
}

export async function noteTask({ id }: Card) {
  const others = (await loadDoneTasks()).filter(other => other !== id)
  const content = [...others, id].slice(-mostDoneTasks).join(' ')
  await store().save([KeptText.create({ id: doneTasksId(), content })])
}
