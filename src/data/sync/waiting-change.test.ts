/*
 * Checks that changes which wait on a device stay readable and merge properly. The phone collects
 * one change of many kinds, partly after a request whose reply was lost, and their stored texts
 * are compared with fixed ones. The tablet then changes the same data and synchronises first.
 * After a reload, the phone has only its databases to read the waiting changes from, and both
 * devices must end with the same result.
 */
import { expect, test, vi } from 'vitest'
import { newUserSetting } from '../../../shared/learning/settings'
import { Card } from '../../../shared/records'
import { cardIds, form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

const { address } = useRestorableService()

/** What the versions before have stored for the changes below. */
const storedTexts = [
  ['UserSetting', '{"hourPush":21,"lastUpdate":TIME}'],
  [
    'Card',
    '{"status":-1,"backLanguage":16,"difficultyLevel":0,"frontLanguage":16,"hasChild":0,"orderIndex":1,"type":0,"id":"CARD","lastUpdate":"TIME","parentId":"TOPIC","backHint":"","backImage":"","backSound":"","backText":"","backVideo":"","code":"","frontHint":"","frontImage":"","frontSound":"","frontText":"cat","frontVideo":"","userId":"USER","gameTypes":[],"childIds":[],"backTexts":[],"multiChoices":[]}',
  ],
  [
    'CardUserStatistic',
    '{"answerNum":2,"correctNum":1,"incorrectNum":1,"appId":"4782475343560704","topicId":"-100","correctIdsValues":"[{\\"2\\":\\"[6000000000000000]\\"}]","id":"USER_-100_4782475343560704","incorrectIdsValues":"[{\\"2\\":\\"[6000000000000001]\\"}]","userId":"USER","lastUpdate":"-1"}',
  ],
  ['MyCardData', '{"mark":"bookmarked","cardId":"6000000000000009","isSet":true}'],
  ['Note', '["","early","early","late"]'],
  ['Profile', '3'],
  ['Profile', '4'],
  [
    'Profile letter',
    '[{"experience":3,"level":1,"privacy":1,"status":1,"topicId":"4782475343560704","id":"USER_4782475343560704","userId":"USER","userName":"Lan Anh","lastUpdate":"TIME"}]',
  ],
  ['TopicProgress', ''],
]

/** What waits on a device, with names in place of the ids and times that differ each time. */
async function textsOn(
  { databases, learner }: Awaited<ReturnType<typeof openDevice>>,
  names: Readonly<Record<string, string>>,
) {
  // Changes wait in two databases, so both are read and their rows joined below.
  const rows = [databases.account, databases.learner].map(database =>
    database.query('SELECT kind, content FROM Waiting'),
  )
  const known = Object.entries({ ...names, [learner().owner.userId]: 'USER' })
  return (await Promise.all(rows)).flat().map(({ kind, content }) => {
    const text = known.reduce((text, [id, name]) => text.replaceAll(id, name), String(content))
    // The word boundaries limit this to numbers of exactly 13 digits, so that ids of 16 digits
    // such as 6000000000000009 stay as they are.
    return [kind, text.replace(/\b\d{13}\b/g, 'TIME')]
  })
}

test('what waited before an update of the app is read and merged after it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const [phone, tablet] = [await openDevice(address()), await openDevice(address())]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp(form)
  const topic = await phone.createTopic('Animals')
  const card = await phone.addCard(topic, Card.create({ frontText: 'cat' }))
  await phone.learner().synchronise()
  await tablet.signIn(form.account, form.password)
  await tablet.learner().synchronise()

  // The service carries out these requests, but the phone never learns of it. Its 3 points
  // therefore wait as a request that must be repeated without counting twice.
  phone.loseReplies(100, 'updateProfiles')
  await phone.play({ 0: 1 })
  await phone.rest()
  phone.goOnline(false)
  await phone.rest()
  // Ends the losses while the phone is offline, so that the next synchronisation gets its replies.
  phone.loseReplies(0)
  await phone.play({ 0: 1, 1: 0 })
  await phone.mark(9, 'bookmarked')
  for (const text of ['early', 'late']) await phone.learner().notes.write(cardIds[0]!, text)
  await phone.learner().settings.save({ ...newUserSetting('', false), hourPush: 21 })
  await phone.deleteCards(topic)
  const texts = await textsOn(phone, { [card.id!]: 'CARD', [topic.id!]: 'TOPIC' })
  // Order and further rows don't matter here, but each listed text must occur exactly.
  expect(texts).toEqual(expect.arrayContaining(storedTexts))

  await tablet.play({ 2: 1 })
  await tablet.mark(8, 'bookmarked')
  await tablet.learner().notes.write(cardIds[0]!, 'of the tablet')
  await tablet.learner().settings.save({ ...newUserSetting('', false), pushSetting: 1 })
  await tablet.learner().synchronise()
  phone.reload()
  phone.goOnline(true)
  // The tablet has already sent its changes, so the phone merges them first, and the tablet then
  // fetches what the phone sent.
  for (const { learner } of [phone, tablet]) await learner().synchronise()
  for (const { hour, learner, look } of [phone, tablet]) {
    const { notes, ownCards } = learner()
    await notes.refresh(cardIds[0]!)
    // The phone gave 1 and then 2 answers, the tablet 1: 4 in all, with 3 right. The points are 3
    // + 4 + 3 = 10; counting the repeated request twice would give 13.
    expect(await look()).toMatchObject({ bookmarks: [8, 9], answered: [[4, 3]], points: 10 })
    // The phone's "early" is gone because "late" replaced it, whereas the tablet's text was
    // written independently and is kept.
    expect((await notes.ofCard(cardIds[0]!))?.noteContent).toBe('late\n\nof the tablet')
    expect([hour(), await ownCards.load()]).toEqual([21, []])
  }
})
