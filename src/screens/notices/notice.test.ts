/*
 * Checks which panel a notice opens and with which arguments, which text it shows, and when it is
 * left out. `read` builds a notice from a few record values and a JSON content, then passes it to
 * `readNotice`. Mocks stand in for the panels, so only the calls are observed.
 */
import { expect, it, vi } from 'vitest'
import { MessageInfo } from '../../../shared/records'
import { LanguageId } from '../../../shared/records/codes'
import { setLanguage } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { panels } from '../../core/panels'
import { readNotice } from './notice'

/**
 * Supplies the message `m` by default; a test's own content is spread last and can override it.
 */
const read = (values: Partial<MessageInfo>, content: object) =>
  readNotice(
    MessageInfo.create({ ...values, content: JSON.stringify({ message: 'm', ...content }) }),
  )

// Two comment rows differ only in their id: 8 counts as a card and expects type 2, the app's own
// id expects type 1. The row with kind 3 and type `discussion` shows that the type in the content
// goes before the kind.
it.each([
  ['challengeResult', { objectId: '' }, { type: 'ChallengeGame', gameId: '7_a_b' }, ['7_a_b']],
  ['discussion', { objectId: '8', kind: 3 }, { type: 'discussion' }, ['8', 2]],
  ['discussion', { kind: 2 }, { type: '2', COMMENT_CARD_ID: 8, COMMENT_ID: 9 }, ['8', 2, '9']],
  [
    'discussion',
    { kind: 2 },
    { type: '2', COMMENT_CARD_ID: Number(appId()), COMMENT_ID: 9 },
    [appId(), 1, '9'],
  ],
  ['replies', { kind: 3 }, { type: '3', COMMENT_ID: 9, REPLY_ID: 10 }, ['9', '10']],
  ['conversation', { kind: 4 }, { type: 'chat', CONVERSATION_ID: '5' }, ['5']],
] as const)('%s opens for a notice about it', (name, values, content, args) => {
  // A new mock for each row keeps calls from earlier rows with the same panel out of the check.
  const panel = vi.fn()
  Object.assign(panels, { [name]: panel })
  // A notice that can't be read or opened doesn't throw here; the expectation below fails instead.
  read(values, content)?.open?.()
  expect(panel).toHaveBeenCalledWith(...args)
})

it('speaks the language of the app, whatever the service has sent', async () => {
  const content = { type: 'add_friend', event: 'friend', FRIEND_NAME: 'Mai' }
  await setLanguage(21)
  expect(read({}, content)?.text).toBe('Mai vous demande en ami')
  await setLanguage(LanguageId.english)
  // An event the app has no words for falls back to the message that was sent.
  expect(read({}, { ...content, event: 'of a later version' })?.text).toBe('m')
})

it('leaves out what it can not read, and leads nowhere from mere news', () => {
  // The type is the number 2 here, and only strings are accepted.
  expect(read({ kind: 2 }, { type: 2 })).toBeUndefined()
  expect(readNotice(MessageInfo.create({ content: 'null' }))).toBeUndefined()
  expect(read({ kind: 2 }, { type: 'None' })?.open).toBeUndefined()
})
