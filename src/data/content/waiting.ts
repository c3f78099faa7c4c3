import { isAdmin } from '../../../shared/people/users'
import type { Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { appId } from '../../core/edition'
import { currentUser } from '../../core/session'
import { network } from '../../device/network'
import { ask } from '../../remote'

const pageSize = 10
const mostPages = 100

/** All topics below a folder that wait for approval by an administrator, the latest first. */
export async function loadWaitingTopics(folderId: Id, openedId: Id): Promise<Topic[]> {
  const found: Topic[] = []
  if (!isAdmin(currentUser()) || !network.isOnline) return found
  for (let page = 0; page < mostPages; page++) {
    const before = found.at(-1)?.lastUpdate ?? -1
    const asked = { folderId, openedId, appId: appId(), before }
    const { result } = await ask('getTopicsWaitingStatus', asked)
    found.push(...result)
    if (result.length < pageSize) break
  }
  return found
}
