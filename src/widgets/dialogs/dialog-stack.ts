export interface Stacked {
  hide(): void
}

const open: Stacked[] = []

/** The open dialogs; the last one shown is on top. Back closes the topmost dialog. */
export const dialogStack = {
  get size() {
    return open.length
  },
  get top() {
    return open.at(-1)
  },
  has(dialog: Stacked) {
    return open.includes(dialog)
  },
  /** Puts a dialog on top, even if it was already open. */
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
   * Closes all open dialogs, starting at the top. `hide` is called up to twice for each, since a
   * dialog may use the first call to close a page of its own.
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
