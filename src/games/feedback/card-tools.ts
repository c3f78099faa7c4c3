/*
 * Changes what a learner keeps about one card, its marks and its note. `toggleBookmark` and
 * `ignoreCard` take the marks that the caller has and return those to show next, which are the
 * same ones if the learner declines or the change fails. `writeNote` likewise returns a note in
 * every case, so its caller can store the result without checking it.
 */
import type { Card } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { attempt, ui } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import {
  type CardMarks,
  loadLatestNote,
  loadMarks,
  loadNote,
  toggleMark,
} from '../../data/study/card-facts'
import { fetched } from '../../frame/missing-part'

/** Toggles a mark and returns the current marks. Shows a message when it fails. */
async function toggle(card: Card, marks: CardMarks, mark: keyof CardMarks): Promise<CardMarks> {
  const isDone = await attempt(() => toggleMark(card, mark))
  // Reads the marks again instead of flipping the passed ones, which may be out of date.
  return isDone ? loadMarks(card) : marks
}

export async function toggleBookmark(card: Card, marks: CardMarks) {
  const next = await toggle(card, marks, 'bookmarked')
  // After a failure both sides are the same marks, so no success message appears.
  if (next.bookmarked !== marks.bookmarked) {
    ui.toast(text(next.bookmarked ? 'bookmarkAdded' : 'bookmarkRemoved'))
  }
  return next
}

export async function ignoreCard(card: Card, marks: CardMarks) {
  const answer = await ui.ask({
    title: text('ignore'),
    text: text('confirmIgnoreQuestion'),
    buttons: [text('ok'), text('cancel')],
  })
  // The answer is the index of the button: 0 is OK, and anything else leaves the marks alone.
  return answer === 0 ? toggle(card, marks, 'ignored') : marks
}

export async function bringBack(card: Card, marks: CardMarks) {
  // A card that isn't ignored must not be toggled, as that would hide it.
  const next = marks.ignored ? await toggle(card, marks, 'ignored') : marks
  if (!next.ignored) ui.toast(text('broughtBack'))
}

/**
 * Opens the note dialog and returns the card's current note. `coming` may still be loading, and a
 * newer version from another device may follow.
 */
export async function writeNote(card: Card, coming: string | Promise<string>) {
  const part = await fetched(() => import('./note-dialog'))
  if (!part) return loadNote(card)
  const name = `note ${card.id}`
  const dialog = await part.keptForm(name, () => new part.NoteDialog())
  dialog.heading = text('note')
  const show = (saved: string) => {
    dialog.saved = saved
  }
  // Not awaited, so the dialog opens at once. The latest note is loaded after the passed one is
  // shown, so that it has the last word.
  void Promise.resolve(coming)
    .then(show)
    .then(() => loadLatestNote(card))
    .then(show)
    .catch(console.warn)
  const note = await dialog.show()
  const { database, id } = card
  const save = (text: string) => learner().notes.write(id!, text, { database })
  const isSaved = note !== undefined && (await attempt(() => save(note)))
  // Undefined means cancelled. After a failed save the form stays under its name, with the typed
  // text.
  if (isSaved || note === undefined) part.dropForm(name)
  if (!isSaved) return loadNote(card)
  ui.toast(text('noteSaved'))
  return note
}
