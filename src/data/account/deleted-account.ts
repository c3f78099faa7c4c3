import { columnNames, keyColumn } from '../../../shared/records/row'
import { refusals } from '../../../shared/wire/refusals'
import { appId } from '../../core/edition'
import { ask, type CallFailure } from '../../remote'
import { databasePlans } from '../../storage/databases'
import { databases } from '../sync/databases'

/** Whether an account that the service refuses was deleted: of a locked one, it still tells the status. */
export const isDeleted = (userId: string): Promise<boolean> =>
  ask('getUserInfoForDevice', { userId, appId: appId() }).then(
    () => false,
    (error: CallFailure) => error.code === refusals.locked,
  )

/** Removes all that a learner has on this device. Some rows name the learner only in their own id, or in a text. */
export async function eraseLearner(userId: string): Promise<void> {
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
