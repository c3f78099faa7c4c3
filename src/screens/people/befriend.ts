/*
 * Makes sure of an account, then adds the person unless they are the learner or already a friend.
 */
import type { Profile } from '../../../shared/records'
import { isolated, text } from '../../../shared/texts'
import { ensureAccount } from '../../core/panels'
import type { Place } from '../../core/places'
import { userId } from '../../core/session'
import { attempt, ui } from '../../core/ui'
import { addFriend, isFriend } from '../../data/people/friends'

/** Adds a friend. Guests are asked to sign in first. */
export async function befriend(person: Profile, next?: Place): Promise<boolean> {
  if (!(await ensureAccount(next))) return false
  // Checked after the sign-in, because a guest may have signed in to the very account they wanted
  // to add.
  if (person.userId === userId()) return false
  if (isFriend(person.userId)) {
    ui.toast(`${isolated(person.userName)} ${text('isAlreadyFriend')}`)
    // Being friends already counts as success for the caller.
    return true
  }
  return attempt(() => addFriend(person), text('personGone'))
}
