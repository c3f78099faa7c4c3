import type { Discussion, Profile } from '../model/records'
import type { Id } from '../model/records/fields'
import { text } from '../texts'
import type { CardIds, Place } from './places'
import { isLoggedIn, session } from './session'

/** What slides over any screen and belongs to a family of screens that the caller can't reach itself. */
export interface Panels {
  /** Returns whether the learner is logged in when the panel closes. */
  login(options: { next?: Place; message?: string }): Promise<boolean>
  /**
   * What learners say about a card or another item, as the `TalkType` says.
   * With a comment it opens where that stands.
   */
  discussion(parentId: Id, type: number, commentId?: Id): void
  replies(commentId: Id, known?: Discussion): void
  /** Whom the learner can talk to. */
  chats(): void
  conversation(id: Id): void
  friendDetail(person: Profile): void
  chat(person: Profile): void
  sharedQuestion(cardIds: CardIds, gameType: number): void
  /** How a couple of a challenge went, or stands now. Back leads to the place. */
  challengeResult(coupleId: string, place: Place): void
  notifications(place: Place): void
  feedback(): void
  /** Lets the learner tell what is wrong with a question. */
  report(cardId: Id): void
  logOut(): Promise<void>
  /** The service refused the session. What was found out in the background is told once. */
  signInAgain(isAwaited: boolean): void
}

/** Filled at start. */
export const panels = {} as Panels

/** For what guests can't do: whether the learner has an account, after a chance to sign in. */
export const ensureAccount = async (next?: Place): Promise<boolean> =>
  (isLoggedIn() && !session().isRefused) ||
  panels.login({ next, message: text(isLoggedIn() ? 'sessionEnded' : 'loginRequired') })
