import type { Topic } from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { preferences, storedNumber } from '../../device/preferences'

/** An edition may have several packages of content, of which the learner studies one at a time. */
export const packagesOf = (roots: readonly Topic[]) =>
  roots.filter(({ type }) => type === TopicType.package)

/** The package that the learner chose, or nothing if none was chosen or it no longer exists. */
export async function chosenPackage(roots: readonly Topic[]): Promise<Topic | undefined> {
  const stored = await storedNumber('12_topic_selected')
  return packagesOf(roots).find(({ id }) => id === stored)
}

export const choosePackage = (id: Id) => preferences.set('12_topic_selected', id)
