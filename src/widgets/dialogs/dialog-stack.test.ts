/*
 * Runs the shared `dialogStack` with fake dialogs that log each `hide`. The stack and the log
 * outlive a single test, so both are emptied after each one.
 */
import { afterEach, expect, test } from 'vitest'
import { dialogStack } from './dialog-stack'

const log: string[] = []

/** A dialog that closes only after this number of calls to `hide`. */
function open(name: string, hidesNeeded = 1) {
  const dialog = {
    hide() {
      log.push(name)
      if (--hidesNeeded <= 0) dialogStack.leave(dialog)
    },
  }
  dialogStack.enter(dialog)
  return dialog
}

afterEach(() => {
  // Uses `leave` because `hide` might never remove a dialog, and this loop would not end.
  while (dialogStack.top) dialogStack.leave(dialogStack.top)
  log.length = 0
})

test('back closes the dialog shown last, also when it was open before', () => {
  const first = open('first')
  open('second')
  dialogStack.enter(first)
  // The size stays 2, since `enter` removes the dialog from its old place before adding it on top.
  expect([dialogStack.top, dialogStack.size]).toEqual([first, 2])
  expect([dialogStack.closeTop(), dialogStack.closeTop(), dialogStack.closeTop()]).toEqual([
    true,
    true,
    false,
  ])
  expect(log).toEqual(['first', 'second'])
})

test('all close from the top down, one with an inner page at the second call', () => {
  open('plain')
  open('inner page', 2)
  expect(dialogStack.closeAll()).toBe(true)
  expect(log).toEqual(['inner page', 'inner page', 'plain'])
  expect(dialogStack.closeAll()).toBe(false)
})

test('a dialog that never leaves does not hold the app', () => {
  open('stubborn', Number.POSITIVE_INFINITY)
  expect(dialogStack.closeAll()).toBe(true)
  // `closeAll` calls `hide` twice and then moves on, although the dialog is still open.
  expect(log).toHaveLength(2)
})
