import { hasExamScore } from '../../../shared/learning/exam-scores'
import { countCards, isOwn, learntNow } from '../../../shared/learning/topics'
import type { Topic, TopicProgress } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { ownAppId } from '../../core/edition'
import { on } from '../../core/events'
import { among } from '../../storage/store'
import { loadTopics } from '../content/topics'
import { learner } from '../learner/learner'

// The app computes how far the learner is from their answers. Friends, teachers and earlier versions of the app read
// what is stored of it. It is brought up to date here when something else than a practice has changed it.

/** Updates it now, and whenever another device or new content has changed what follows from the answers. */
export function keepProgressStored(signal: AbortSignal): Promise<void> {
  on('LearnerDataChangedEvent', updateStoredProgress, signal)
  return updateStoredProgress()
}

let updating: Promise<void> | undefined
let isOutdated = false

/** Updates what is stored of all topics and tests. Never throws, since the next change tries it again. */
export function updateStoredProgress(): Promise<void> {
  isOutdated = true
  updating ??= update().finally(() => {
    updating = undefined
  })
  return updating
}

async function update() {
  while (isOutdated) {
    isOutdated = false
    await storeTopicProgress().catch(console.warn)
    if (!hasExamScore(ownAppId())) continue
    await import('./exam').then(part => part.storeExamScore()).catch(console.warn)
  }
}

/** Stores how much of the topics is learnt: of these, or of all that the learner has ever opened. */
export async function storeTopicProgress(topicIds?: readonly Id[]): Promise<void> {
  const { owner, topics } = learner()
  const known = topicIds ?? (await topics.load('appId = ?', [owner.appId])).map(one => one.topicId!)
  const stored = await topics.ofTopics(known)
  const changes = new Map<Id, Partial<TopicProgress>>()
  for (const topic of await loadTopics([...stored.keys()])) {
    const before = stored.get(topic.id!)!
    const percent = topic.progress?.progress ?? 0
    if (percent === before.progress || isFromNewerContent(topic, before)) continue
    changes.set(before.id!, learntNow(topic, percent))
  }
  if (!changes.size) return
  await topics.adjust(among('id'), [[...changes.keys()]], ({ id }) => changes.get(id!)!)
}

/** Another device may have new questions already. The two would correct each other again and again. */
const isFromNewerContent = (topic: Topic, { lastChildCardNum }: TopicProgress) =>
  !isOwn(topic) && lastChildCardNum > countCards(topic)
