import { SystemLog, type TopicProgress } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { perSession } from '../../core/session'
import { network } from '../../device/network'
import { learner } from '../learner/learner'

/** Topics that were already reported since the app started. */
const told = perSession(() => new Set<Id>())

/** Creates an entry of the activity list that friends see. `name` is for texts that begin with a name. */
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

/** Reports practised topics to friends, each topic once. A failed report isn't repeated. */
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
