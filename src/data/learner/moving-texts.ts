import { KeptText } from '../../../shared/records'
import type { Change } from '../../storage/connection'
import type { Store } from '../../storage/store'

/**
 * The changes that give a guest's texts to an account. Their ids match the pattern, and contain the guest's id. Where the
 * account has a text already, `join` says what becomes of both.
 */
export async function movingTexts(
  store: Store<KeptText>,
  pattern: string,
  guest: string,
  account: string,
  join = (_own: string, guests: string) => guests,
): Promise<Change[]> {
  const [texts, known] = await Promise.all(
    [pattern, pattern.replace(guest, account)].map(like => store.load('id LIKE ?', [like])),
  )
  const own = new Map(known!.map(({ content, id }) => [id, content]))
  const moved = texts!.map(({ content, id }) => {
    const next = id!.replace(guest, account)
    const before = own.get(next)
    return KeptText.create({ id: next, content: before ? join(before, content) : content })
  })
  return [...store.removing('id LIKE ?', [pattern]), ...store.saving(moved)]
}
