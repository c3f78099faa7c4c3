import type { Discussion, Profile } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { text } from '../../shared/texts'
import { type CardIds, goTo, type Place } from './places'
import { isLoggedIn, session } from './session'

/** Panels that any screen can open, even if it may not import the folder that contains them. */
export interface Panels {
  /**
   * Resolves when the panel closes, with whether the learner is logged in; false, too, if somebody else has signed in
   * than who asked for what comes next. `reason` is shown in the panel, unless a session has ended, which it says then.
   */
  login(options: { next?: Place; reason?: string }): Promise<boolean>
  /**
   * Opens the comments on a card or another item; `type` is a `TalkType`. With `commentId`, scrolls to
   * that comment.
   */
  discussion(parentId: Id, type: number, commentId?: Id): void
  replies(comment: Id | Discussion, replyId?: Id): void
  /** Opens the learner's conversations. */
  chats(): void
  conversation(id: Id): void
  person(person: Profile): void
  chat(person: Profile): void
  sharedQuestion(cardIds: CardIds, gameType: number): void
  /** Shows the result or current state of a challenge between two players. */
  challengeResult(coupleId: string): void
  notices(): void
  feedback(): void
  /** Opens the form to report a problem with a question. */
  report(cardId: Id): void
  logOut(): Promise<void>
  /** The service rejected the session. If this happened in the background, the learner is told only once. */
  signInAgain(isAwaited: boolean): void
  /** The service has locked the account: says so and logs out. */
  lockOut(): void
}

/** The functions are added when the app starts. */
export const panels = {} as Panels

/** Asks guests to sign in. Returns whether the learner has an account now. */
export const ensureAccount = async (next?: Place): Promise<boolean> =>
  (isLoggedIn() && !session().isRefused) || panels.login({ next, reason: text('loginRequired') })

/**
 * Asks for an account before a text is sent. After a login, nothing is sent yet, so that the learner can check
 * the text and the name first.
 */
export async function maySend() {
  if (isLoggedIn() && !session().isRefused) return true
  await ensureAccount()
  return false
}

/** Opens a screen that only learners with an account have. Guests stay where they are until they sign in. */
export function goToOwn(place: Place) {
  if (isLoggedIn()) goTo(place)
  else void ensureAccount(place)
}
