/*
 * Checks the delivery rules of `fire` and `on`: when changes to the handlers take effect, and what
 * a throwing handler does to the others. Handlers live in module state, so each test aborts its
 * signals to leave none behind.
 */
import { expect, test, vi } from 'vitest'
import { fire, on } from './events'

test('who joins or leaves during a delivery does so after the outermost one', () => {
  const seen: string[] = []
  const leaving = new AbortController()
  const staying = new AbortController()
  on(
    'OnLoginEvent',
    () => {
      seen.push('first')
      leaving.abort()
      on('OnLoginEvent', () => seen.push('joined'), staying.signal)
      // This nested delivery ends while the outer one still runs, so the queued changes must keep
      // waiting.
      fire('LearnerDataChangedEvent')
    },
    leaving.signal,
  )
  on('OnLoginEvent', () => seen.push('leaving'), leaving.signal)
  on('LearnerDataChangedEvent', () => seen.push('inner'), staying.signal)

  fire('OnLoginEvent')
  expect(seen.splice(0)).toEqual(['first', 'inner', 'leaving'])
  fire('OnLoginEvent')
  expect(seen).toEqual(['joined'])
  staying.abort()
})

test('a handler that fails keeps nobody else from hearing', () => {
  const report = vi.fn()
  vi.stubGlobal('reportError', report)
  const owner = new AbortController()
  const heard = vi.fn()
  const failure = new Error('broken')
  // Added before `heard`, since handlers run in that order and the failure has to come first.
  on(
    'OnUpdateTopicsEvent',
    () => {
      throw failure
    },
    owner.signal,
  )
  on('OnUpdateTopicsEvent', heard, owner.signal)
  fire('OnUpdateTopicsEvent', { parentId: '7', topics: [] })
  owner.abort()
  fire('OnUpdateTopicsEvent', { parentId: '8', topics: [] })
  expect(heard.mock.calls).toEqual([[{ parentId: '7', topics: [] }]])
  expect(report).toHaveBeenCalledWith(failure)
  vi.unstubAllGlobals()
})
