import { hasExamScore } from '../../../shared/learning/exam-scores'
import { countCards, learntNow } from '../../../shared/learning/topics'
import type { TopicProgress } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { ownAppId } from '../../core/edition'
import { on } from '../../core/events'
import { among } from '../../storage/store'
import { loadTopics } from '../content/topics'
import { learner } from '../learner/learner'

// The app computes from the answers how far the learner is. Friends and teachers read what is stored of it. It is brought
// up to date here when something else than a practice has changed it.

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
  const data = learner()
  // What was learnt elsewhere may still be missing.
  if (await data.isIncomplete()) return
  const { kept, owner, topics } = data
  const known = topicIds ?? (await topics.load('appId = ?', [owner.appId])).map(one => one.topicId!)
  const stored = await topics.ofTopics(known)
  const before = await kept.load('counted cards')
  /** How many cards the topics had when this device stored their progress last. */
  const counts = new Map(JSON.parse(before || '[]') as [Id, number][])
  const changes = new Map<Id, Partial<TopicProgress>>()
  for (const topic of await loadTopics([...stored.keys()])) {
    const { id, lastChildCardNum, progress } = stored.get(topic.id!)!
    const count = countCards(topic)
    const percent = topic.progress?.progress ?? 0
    // Another device may still have other questions. Only the one whose questions have changed corrects its progress:
    // otherwise, the two would correct each other for ever.
    const isCorrected = count === lastChildCardNum || count !== counts.get(topic.id!)
    if (percent !== progress && isCorrected) changes.set(id!, learntNow(topic, percent))
    counts.set(topic.id!, count)
  }
  if (changes.size) {
    await topics.adjust(among('id'), [[...changes.keys()]], ({ id }) => changes.get(id!)!)
  }
  const content = JSON.stringify([...counts])
  if (content !== before) await kept.save('counted cards', content)
}
