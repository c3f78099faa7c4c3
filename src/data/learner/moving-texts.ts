import { KeptText } from '../../../shared/records'
import type { Change } from '../../storage/connection'
import type { Store } from '../../storage/store'

/** The changes that give a guest's texts to an account. Their ids match the pattern, and contain the guest's id. */
export async function movingTexts(
  store: Store<KeptText>,
  pattern: string,
  guest: string,
  account: string,
): Promise<Change[]> {
  const texts = await store.load('id LIKE ?', [pattern])
  const moved = texts.map(({ content, id }) =>
    KeptText.create({ id: id!.replace(guest, account), content }),
  )
  return [...store.removing('id LIKE ?', [pattern]), ...store.saving(moved)]
}
