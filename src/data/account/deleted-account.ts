import { mediaAddress } from '../../../shared/basics/media'
import { columnNames, keyColumn } from '../../../shared/records/row'
import { refusals } from '../../../shared/wire/refusals'
import { appId } from '../../core/edition'
import { mediaFiles } from '../../device/media-files'
import { ask, type CallFailure } from '../../remote'
import { databasePlans } from '../../storage/databases'
import { mediaName, uploadsIn } from '../media/files'
import { folderOf } from '../media/recordings'
import { databases } from '../sync/databases'

/** Whether an account that the service refuses was deleted: of a locked one, it still tells the status. */
export const isDeleted = (userId: string): Promise<boolean> =>
  ask('getUserInfoForDevice', { userId, appId: appId() }).then(
    () => false,
    (error: CallFailure) => error.code === refusals.locked,
  )

/** Removes all that a learner has on this device. */
export async function eraseLearner(userId: string): Promise<void> {
  await eraseRows(userId)
  const left = await Promise.all(
    Object.values(databasePlans.learner.tables).map(type =>
      databases().learner.store<object>(type).load(),
    ),
  )
  // Others who use this device may have the same pictures.
  const named = new Set([...uploadsIn(left.flat())].map(path => mediaName(mediaAddress(path))))
  const isUpload = (name: string) => /\/uploads\/[^/]+$/.test(name)
  await mediaFiles.remove(
    name => name.startsWith(folderOf(userId)) || (isUpload(name) && !named.has(name)),
  )
}

/** Some rows name the learner only in their own id, or in a text. */
async function eraseRows(userId: string) {
  for (const name of ['learner', 'account'] as const) {
    const database = databases()[name]
    const changes = Object.values(databasePlans[name].tables).map(type => {
      const naming = ['userId', 'content'].find(name => columnNames(type).includes(name))
      const columns = [keyColumn(type), naming ?? []].flat()
      const isTheirs = columns.map(column => `${column} LIKE ?`).join(' OR ')
      return database.store(type).removing(
        isTheirs,
        columns.map(() => `%${userId}%`),
      )
    })
    await database.write(...changes)
  }
}
