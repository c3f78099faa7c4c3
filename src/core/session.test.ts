/*
 * Checks what a change of session does to stored values, how name and login status follow from the
 * user, and when a borrowed app id goes back. The current session is module state that outlives a
 * test.
 */
import { expect, test } from 'vitest'
import { EditionConfig } from '../../shared/editions/config'
import { UserInfo } from '../../shared/records'
import { appId, borrowAppId } from './edition'
import { beginAsGuest, beginSession, displayName, isGuest, isLoggedIn, perSession } from './session'

const names = perSession(() => new Map<string, string>())

test('an answer that comes after the log-out changes nothing for the next person', async () => {
  const { signal } = beginSession(UserInfo.create({ id: 'ann', name: 'Ann', loggedIn: true }))
  const kept = names()
  // The callback runs only at the `await`, when the guest's session has begun, but `kept` still
  // refers to Ann's map.
  const lateAnswer = Promise.resolve().then(() => kept.set('secret', 'of Ann'))
  beginAsGuest('device')
  await lateAnswer
  expect(signal.aborted).toBe(true)
  expect(names().size).toBe(0)
})

test.each([
  ['a guest', { id: 'DEVICE', name: 'Me', loggedIn: true }, false, 'Me'],
  ['an account', { id: 'ann', account: 'ann1', loggedIn: true }, true, 'ann1'],
  ['an account without a name', { id: 'ann', loggedIn: true }, false, 'Anonymous'],
  ['an account that is logged out', { id: 'ann', name: 'Ann' }, false, 'Ann'],
])('%s', (_, user, loggedIn, name) => {
  // Sets the device id that guests are recognised by; 'DEVICE' matches it because case is ignored.
  beginAsGuest('device')
  beginSession(UserInfo.create(user))
  expect([isLoggedIn(), displayName(), isGuest()]).toEqual([loggedIn, name, user.id === 'DEVICE'])
})

test('a borrowed app id goes back, in whatever order the screens end', () => {
  const course = new AbortController()
  const lesson = new AbortController()
  borrowAppId('1', course.signal)
  borrowAppId('2', lesson.signal)
  course.abort()
  expect(appId()).toBe('2')
  lesson.abort()
  // A signal that has already aborted fires no further event, so an id borrowed with it would
  // never go back.
  borrowAppId('3', lesson.signal)
  expect(appId()).toBe(EditionConfig.appId)
})
