import { preferences, storedNumber } from '../../device/preferences'
import type { Topic } from '../../model/records'
import { TopicType } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'

/** An edition may have several contents, of which the learner studies one at a time. */
export const packagesOf = (roots: readonly Topic[]) =>
  roots.filter(({ type }) => type === TopicType.package)

/** The one that the learner chose; nothing as long as there was no choice, or when it is gone. */
export async function chosenPackage(roots: readonly Topic[]): Promise<Topic | undefined> {
  const stored = await storedNumber('12_topic_selected')
  return packagesOf(roots).find(({ id }) => id === stored)
}

export const choosePackage = (id: Id) => preferences.set('12_topic_selected', id)
