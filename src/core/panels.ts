import type { Id } from '../model/fields'
import type { Profile } from '../model/records'
import type { CardIds, Place } from './places'

/** What slides over any screen and belongs to a family of screens that the caller can't reach itself. */
export interface Panels {
  /** Answers whether the learner is logged in when the panel closes. */
  login(options: { next?: Place; message?: string }): Promise<boolean>
  discussion(parentId: Id, type: number): void
  friendDetail(person: Profile): void
  chat(person: Profile): void
  sharedQuestion(cardIds: CardIds, gameType: number): void
  notifications(place: Place): void
  feedback(): void
  logOut(): Promise<void>
}

/** Filled at start with the panels that the app has; a control whose panel is missing is hidden. */
export const panels: Partial<Panels> = {}
