import { perSession } from '../../core/session'
import { network } from '../../device/network'
import { SystemLog, type TopicProgress } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { text } from '../../texts'
import { learner } from '../learner/learner'

/** Topics that were told of since the app started. */
const told = perSession(() => new Set<Id>())

/** An entry of the list that friends see; `name` stands before its text where the text needs one. */
export const newActivity = (userId: string, appId: Id, message: string, name?: string) =>
  SystemLog.create({
    appId,
    userId,
    userName: name,
    message,
    time: Date.now(),
    unused06: '-1',
    unused08: 1,
  })

/** Tells once which topics the learner practised. Nobody misses what doesn't get through. */
export async function tellPractised(topics: readonly TopicProgress[]): Promise<void> {
  const { appId, ask, hasAccount, userId } = learner().owner
  if (!hasAccount || !network.isOnline) return
  const known = told()
  const news = topics.filter(({ topicId }) => !known.has(topicId!))
  for (const { topicId } of news) known.add(topicId!)
  const entries = news.map(({ categoryName }) =>
    newActivity(userId, appId, `${text('practicedTopic')} "${categoryName}"`),
  )
  if (entries.length) await ask('updateObjects', { records: entries })
}
