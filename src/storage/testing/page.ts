/*
 * Exports the app's data functions to whoever runs the page, with `start` to set them going. It
 * begins to open the learner and account databases, passes the databases to the data modules, and
 * restores the user and a lost game only when both are open.
 */
import { meetOtherWindow, restoreUser } from '../../data/account/account'
import { useDatabases } from '../../data/sync/databases'
import { recordLostGame } from '../../games/playing/record'
import { beginOpening, type StorageNews } from '../open'

export * from '../../../shared/records'
export * from '../../core/session'
export * from '../../data/account/account'
export * from '../../data/account/login'
export { learner } from '../../data/learner/learner'
export { practice } from '../../data/study/practice'
export { databases } from '../../data/sync/databases'
export { announceGame } from '../../device/windows'
export * from '../../games/playing/record'

/** Starts the app as far as the learner's data are concerned, without screens. */
export async function start(tell: (news: StorageNews, useHere: () => void) => void) {
  const { databases, open, useHere } = beginOpening(news => {
    // News may come early, so this waits for both databases.
    if (news === 'changed') own.then(meetOtherWindow).catch(console.warn)
    tell(news, useHere)
  })
  const own = Promise.all([open('learner'), open('account')])
  useDatabases(databases)
  await own
  await restoreUser()
  await recordLostGame()
  return { open }
}
