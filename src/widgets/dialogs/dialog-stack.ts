export interface Stacked {
  hide(): void
}

const open: Stacked[] = []

/** The dialogs that are open, the one shown last on top. Back closes the top. */
export const dialogStack = {
  get size() {
    return open.length
  },
  get top() {
    return open.at(-1)
  },
  get bottom() {
    return open[0]
  },
  has(dialog: Stacked) {
    return open.includes(dialog)
  },
  /** Puts the dialog on top, also when it was open already. */
  enter(dialog: Stacked) {
    dialogStack.leave(dialog)
    open.push(dialog)
  },
  leave(dialog: Stacked) {
    const position = open.indexOf(dialog)
    if (position >= 0) open.splice(position, 1)
  },
  /** Returns whether there was a dialog to close. */
  closeTop() {
    const top = open.at(-1)
    top?.hide()
    return top !== undefined
  },
  /**
   * Closes every open dialog, the top first. A dialog may use its first `hide` to close a page
   * of its own, so each is asked twice, and never more.
   */
  closeAll() {
    const dialogs = open.toReversed()
    for (const dialog of dialogs) {
      dialog.hide()
      if (dialogStack.has(dialog)) dialog.hide()
    }
    return dialogs.length > 0
  },
}
