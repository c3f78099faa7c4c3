import { ui } from '../core/ui'
import { type CardMarks, practice } from '../data/practice'
import type { Card } from '../model/records'
import { text } from '../texts'
import { NoteDialog } from '../widgets/note-dialog'

/** Changes a mark and says so, or says that it failed. Answers the marks that hold then. */
async function toggle(card: Card, marks: CardMarks, mark: keyof CardMarks): Promise<CardMarks> {
  try {
    await practice.toggleMark(card, mark)
    return await practice.loadMarks(card)
  } catch (error) {
    console.error(error)
    ui.toast(text('errorOccurred'))
    return marks
  }
}

export async function toggleBookmark(card: Card, marks: CardMarks) {
  const next = await toggle(card, marks, 'bookmarked')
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
  return answer === 0 ? toggle(card, marks, 'ignored') : marks
}

/** Answers the note that holds then. The saved one may still be on its way. */
export async function writeNote(card: Card, coming: string | Promise<string>) {
  const dialog = new NoteDialog()
  const saved = Promise.resolve(coming).catch(() => '')
  void saved.then(before => {
    dialog.saved = before
  })
  const note = await dialog.show()
  if (note === undefined) return saved
  try {
    await practice.saveNote(card, note)
    ui.toast(text('noteSaved'))
    return note
  } catch (error) {
    console.error(error)
    ui.toast(text('errorOccurred'))
    return saved
  }
}
