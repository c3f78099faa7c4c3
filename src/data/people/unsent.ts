import { Discussion, KeptText } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { parseJson } from '../../../shared/records/json'
import { movingTexts } from '../learner/moving-texts'
import { databases } from '../sync/databases'
import type { Subject } from './talk'

/**
 * An entry that the service doesn't have yet. It is stored on the device, so that it isn't lost when
 * the app is closed.
 */
export interface UnsentEntry {
  readonly subject: Subject
  readonly entry: Discussion
  /** The service will never accept it, so it is only kept for the learner. */
  readonly isRefused?: boolean
  /** The learner has deleted it, but the service may have it. */
  readonly isWithdrawn?: boolean
}

const kept = () => databases().learner.store(KeptText)
/** Devices have stored entries under this name, so "letter" stays. */
const unsentKey = (author: string, id: string) => `letter ${author} ${id}`
const draftKey = (author: string, about: string) => `draft ${author} ${about}`

export const keepUnsent = (unsent: UnsentEntry) => {
  const { id, userId } = unsent.entry
  return kept().save([
    KeptText.create({ id: unsentKey(userId, id!), content: JSON.stringify(unsent) }),
  ])
}

export const dropUnsent = ({ id, userId }: Discussion) =>
  kept().remove('id = ?', [unsentKey(userId, id!)])

/** The learner's unsent entries in the order in which they were written, with the refused ones. */
export async function keptUnsent(author: string): Promise<UnsentEntry[]> {
  const rows = await kept().load('id LIKE ?', [unsentKey(author, '%')])
  return rows
    .map(({ content }) => parseJson(content) as UnsentEntry | undefined)
    .filter(one => one !== undefined)
    .map(one => ({ ...one, entry: Discussion.create(one.entry) }))
    .sort((a, b) => (a.entry.createdTime ?? 0) - (b.entry.createdTime ?? 0))
}

/** Whether the learner has written something that is still to be sent. */
export const hasUnsent = async (author: string) =>
  (await keptUnsent(author)).some(({ isRefused, isWithdrawn }) => !isRefused && !isWithdrawn)

/** Stores what the learner has typed but not sent or saved. */
export const keepDraft = (author: string, about: string, content: string) =>
  content
    ? kept().save([KeptText.create({ id: draftKey(author, about), content })])
    : kept().remove('id = ?', [draftKey(author, about)])

export async function keptDraft(author: string, about: string): Promise<string> {
  const [row] = await kept().load('id = ?', [draftKey(author, about)])
  return row?.content ?? ''
}

/** What the text on a task's sheet is kept under, since others are typed as comments on the task. */
export const sheetOf = (taskId: Id): Id => `sheet ${taskId}`

/** What somebody has typed about, but not sent or saved. */
export async function draftSubjects(author: string): Promise<ReadonlySet<string>> {
  const start = draftKey(author, '')
  const rows = await kept().load('id LIKE ?', [`${start}%`])
  return new Set(rows.map(({ id }) => id!.slice(start.length).replace(/^sheet /, '')))
}

/**
 * What forms keep is the JSON of their texts. Two of them can't be joined, so the account's stays. A comment such as
 * "[0, 1]" is no form.
 */
const withTyped = (own: string, guests: string) =>
  /^[[{](null|")/.test(guests) && parseJson(guests) ? own : `${own}\n\n${guests}`

/** Gives all that a guest has typed to the account with which they go on, also what was typed before the app was closed. */
export async function moveDrafts(guest: string, account: string) {
  const moving = await movingTexts(kept(), draftKey(guest, '%'), guest, account, withTyped)
  await databases().learner.write(moving)
}

/** Deletes all that somebody has typed but not sent or saved. */
export const forgetDrafts = (author: string) => kept().remove('id LIKE ?', [draftKey(author, '%')])
