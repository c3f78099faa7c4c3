/*
 * Lets several learners meet over a real service: they become friends, chat, comment, write texts
 * and sign in or out. A learner is either a browser page or a device that calls the service
 * directly, which is quicker when only the effect on somebody else matters. Many tests break the
 * line, hold back requests or end a session, then check that what was typed is neither lost, sent
 * twice nor shown to another account.
 */
import { expect, type Page } from '@playwright/test'
import { Content } from '../server/data/content'
import { startServer } from '../server/http/server'
import { appId } from '../server/testing/device'
import { startSocialNetwork } from '../server/testing/social-network'
import { Card, Discussion } from '../shared/records'
import { TalkType } from '../shared/records/codes'
import { logOut, newDevice, newLearner, openMenu, register, signIn } from './accounts'
import {
  button,
  choosePicture,
  heading,
  keepApp,
  open,
  serviceAddress,
  tapInTab,
  test,
  toast,
  waitOutDoubleTap,
} from './app'
import { startProxy } from './proxy'

/**
 * Finds both chat messages and comments, by a part of their text.
 */
const message = (page: Page, words: string) =>
  page.locator('app-message, app-comment', { hasText: words })

/**
 * Writes into the last matching field, since panels can lie over each other, and returns once the
 * text shows in the writer's own list. That does not prove that it was sent. The first 8
 * characters are enough to find it: "Hello Bob :-)" is looked for as "Hello Bo", whatever becomes
 * of the smiley.
 */
async function write(page: Page, words: string) {
  await page
    .getByRole('textbox', { name: /^Write a/ })
    .last()
    .fill(words)
  await button(page, 'Send').last().tap()
  await expect(message(page, words.slice(0, 8)).last()).toBeVisible()
}

/** Opens the comments on the first question of a topic. */
async function openQuestion(page: Page) {
  await open(page)
  await tapInTab(button(page, /^Physics/))
  await expect(heading(page, 'Physics')).toBeVisible()
  await button(page, /^See all/)
    .last()
    .tap()
  await page.locator('app-question-row').first().getByRole('button', { name: 'Discussion' }).tap()
  await expect(page.locator('app-talk-subject')).toBeVisible()
}

test('two learners find each other, chat, and talk about a question', async ({ browser }) => {
  // Triples the time limit, as two browsers take turns here.
  test.slow()
  const ann = await newLearner(browser, 'ann-smith', 'Ann')
  const bob = await newLearner(browser, 'bob-brown', 'Bob')

  await openMenu(ann, 'Friend activities')
  await ann.locator('app-empty').getByRole('button', { name: 'Add friends' }).tap()
  await ann.getByRole('searchbox').fill('bob')
  await ann.getByRole('searchbox').press('Enter')
  const found = ann.locator('app-person', { hasText: 'Bob' })
  await found.getByRole('button', { name: 'Add friend' }).tap()
  // The button that was tapped gives way to this image. The focus has to move there, or keyboard
  // users would lose their place.
  await expect(found.getByRole('img', { name: 'Friends' })).toBeFocused()

  await button(ann, 'Back').tap()
  const friend = ann.locator('app-person', { hasText: 'Bob' })
  await expect(friend.getByRole('img', { name: 'Online' })).toBeVisible()
  await friend.tap()
  await expect(ann.locator('app-person-panel').getByText('Online')).toBeVisible()

  await button(ann, 'Chat').tap()
  await write(ann, 'Hello Bob :-)')
  await openMenu(bob, 'Chat')
  await button(bob, 'Conversations').tap()
  await bob.locator('app-list-item', { hasText: 'Hello Bob' }).tap()
  await write(bob, 'Hello Ann')
  await expect(message(ann, 'Hello Ann')).toBeVisible()
  // A screen reader says it, too.
  await expect(ann.getByRole('status').filter({ hasText: 'Bob: Hello Ann' })).toBeAttached()

  await button(ann, 'Picture').tap()
  await choosePicture(ann)
  const picture = bob.locator('app-message').getByRole('button', { name: 'Picture' })
  // The width is 0 while there is no box, and grows when the picture has loaded, so it is polled
  // and not read once.
  const width = async () => (await picture.locator('img').boundingBox())?.width ?? 0
  await expect.poll(width).toBeGreaterThan(200)
  const before = await width()
  await picture.tap()
  // The tap enlarges the picture. The margin of 50 pixels rules out mere rounding.
  await expect.poll(width).toBeGreaterThan(before + 50)

  // Bob has read the messages, but not yet the friend request.
  await open(bob)
  await expect(button(bob, 'Notifications: 1')).toBeVisible()
  await write(ann, 'Are you still there?')
  await write(ann, 'Bob?')
  // Two messages of one conversation count once: the friend request and the chat make 2.
  await expect(button(bob, 'Notifications: 2')).toBeVisible()
  // Both look at the same question from here on, so each comment has to reach the other page
  // without a reload.
  for (const page of [ann, bob]) await openQuestion(page)

  await write(ann, 'Why is that so?')
  await message(bob, 'Why is that so?').getByRole('button', { name: 'Reply' }).tap()
  await expect(heading(bob, 'Reply')).toBeVisible()
  await write(bob, 'Since it is the nearest')
  const reply = message(ann, 'Since it is the nearest').last()
  await reply.getByRole('button', { name: 'Like' }).tap()
  // Bob sees that his reply is liked, but the like isn't his, so he must not be offered to take it
  // back.
  await expect(message(bob, 'Since').getByRole('button', { name: 'Unlike' })).toHaveCount(0)
  await expect(message(bob, 'Since').getByRole('img', { name: 'Like: 1' }).last()).toBeVisible()
  await button(bob, 'Back').last().tap()
  await button(ann, 'Delete').tap()
  await ann.locator('app-alert').getByRole('button', { name: 'Delete' }).tap()
  // The deletion has to reach Bob's page too, although he did nothing.
  await expect(message(bob, 'Why is that so?')).toHaveCount(0)

  for (const page of [ann, bob]) await open(page)
  await openMenu(ann, 'Friend activities')
  // The locator from above is searched anew with each use, so it still works after the page was
  // opened again.
  await friend.tap()
  await logOut(bob)
  // Ann's open panel changes by itself when Bob logs out.
  await expect(ann.locator('app-person-panel').getByText('Last here')).toBeVisible()
})

test('on a laptop, the only friend takes the whole line of the list', async ({ page }) => {
  const [ann, bob] = [await newDevice('one-friend-ann'), await newDevice('one-friend-bob')]
  // Made friends through the service, so that the list has exactly one entry when the page first
  // loads it.
  await ann.call('addFriends', { userId: ann.userId, friendId: bob.userId })
  await page.setViewportSize({ width: 1280, height: 800 })
  await openMenu(page, 'Login')
  await signIn(page, 'one-friend-ann')
  await openMenu(page, 'Friend activities')
  const friend = page.locator('app-friends app-person', { hasText: 'one-friend-bob' })
  const { width } = (await friend.boundingBox())!
  // The row container gives the full width, so the test holds whatever margins the list has.
  const line = (await page.locator('app-friends .rows').boundingBox())!
  expect(width).toBeCloseTo(line.width)
})

test('whoever was cut off gets all that was written, and what they wrote arrives once', async ({
  browser,
}) => {
  test.slow()
  // Only Ann goes through the proxy, so her line can be cut while Bob goes on writing.
  const proxy = await startProxy(serviceAddress())
  const ann = await newLearner(browser, 'cut-ann', 'Ann', proxy.address)
  const bob = await newLearner(browser, 'cut-bob', 'Bob')
  await openMenu(bob, 'Friend activities')
  await bob.locator('app-empty').getByRole('button', { name: 'Add friends' }).tap()
  await bob.getByRole('searchbox').fill('cut-ann')
  await bob.getByRole('searchbox').press('Enter')
  await bob.locator('app-person', { hasText: 'Ann' }).tap()
  await button(bob, 'Chat').tap()
  await write(bob, 'First')
  const openConversation = async () => {
    await openMenu(ann, 'Chat')
    await button(ann, 'Conversations').tap()
    await ann.locator('app-list-item', { hasText: 'Bob' }).tap()
  }
  await openConversation()
  await expect(message(ann, 'First')).toBeVisible()
  // Has to happen before the cut, because the app is opened again below while the proxy still lets
  // nothing through.
  await keepApp(ann)

  proxy.cut()
  // The full stops keep the texts apart: "No. 1." is not a part of "No. 10.", as "No. 1" would be.
  const numbers = Array.from({ length: 14 }, (_, index) => `No. ${index + 1}.`)
  for (const number of numbers) await write(bob, number)
  // "Hello?" is written twice on purpose. While the first is unsent, the second counts as the same
  // message, so only one is expected in the end.
  for (const words of ['Hello?', 'Hello?', 'Anybody?']) {
    // Without a network, a message waits as well.
    await ann.context().setOffline(words === 'Anybody?')
    await write(ann, words)
    await expect(ann.getByText('Not sent').last()).toBeVisible()
  }
  // Unsent messages and drafts are still there after the app was closed.
  await ann.getByRole('textbox', { name: /^Write a/ }).fill('And then')
  await ann.context().setOffline(false)
  // Opened before the proxy is mended, so what is unsent must come from the browser's own storage.
  await open(ann, proxy.address)
  proxy.mend()
  await openConversation()
  const texts = (page: Page) => page.locator('app-message app-entry-content div').allInnerTexts()
  // 17 texts: the first, Bob's 14 and two from Ann, whose messages come last because they arrived
  // after the repair. Both pages must agree on this order.
  const all = ['First', ...numbers, 'Hello?', 'Anybody?']
  await expect.poll(() => texts(ann)).toEqual(all)
  await expect.poll(() => texts(bob)).toEqual(all)
  await expect(ann.getByRole('textbox', { name: /^Write a/ })).toHaveValue('And then')
  await expect(ann.getByText(/Not sent|Sending/)).toHaveCount(0)
  proxy.close()
})

test('on a slow line, a tap on "Chat" shows that the page waits, and a second one opens no other', async ({
  browser,
}) => {
  // Makes sure that there is at least one learner who can be suggested.
  await newDevice('suggested-bob')
  const ann = await newLearner(browser, 'chatting-ann', 'Ann')
  await openMenu(ann, 'Friend activities')
  await ann.locator('app-empty').getByRole('button', { name: 'Add friends' }).tap()
  // Some of the service's learners are suggested, which may be any. A search would replace them, perhaps just at the tap.
  await ann.locator('app-person').first().tap()
  let answer = () => {}
  // The requests wait for this promise, so the test decides how long the line is slow.
  const answered = new Promise<void>(resolve => (answer = resolve))
  await ann.route('**/dataservice', async route => {
    await answered
    await route.continue()
  })
  // Both clicks happen within one call in the page. Two taps from the test would leave time
  // between them, and the loading layer could stop the second.
  await button(ann, 'Chat').evaluate((chat: HTMLElement) => {
    for (let taps = 0; taps < 2; taps++) chat.click()
  })
  await expect(ann.getByRole('dialog', { name: 'Loading' })).toBeVisible()
  answer()
  await expect(ann.getByRole('dialog', { name: 'Loading' })).toBeHidden()
  // A second conversation opened by the second click would show here as another panel.
  await expect(ann.locator('app-talk')).toHaveCount(1)

  // If no answer comes, the page doesn't wait for ever, and another tap asks again.
  await button(ann, 'Back').last().tap()
  // From here on the test's clock decides when the page gives up waiting.
  await ann.clock.install()
  let asked = 0
  await ann.route('**/dataservice', async route => {
    // The counter rises only for requests that ask for a conversation. The first of them gets no
    // reply and no error, just as on a dead line, while the second has asked === 2 and goes
    // through.
    const isLost = route.request().postData()?.includes('|getConversation|') && ++asked === 1
    if (!isLost) await route.continue()
  })
  await button(ann, 'Chat').tap()
  await expect(ann.getByRole('dialog', { name: 'Loading' })).toBeVisible()
  // The page has to give up within these 20 seconds, which pass at once.
  await ann.clock.fastForward(20_000)
  await expect(ann.getByRole('dialog', { name: 'Loading' })).toBeHidden()
  await button(ann, 'Chat').tap()
  await expect(ann.locator('app-talk')).toHaveCount(1)
})

test('whoever was put out by a new password hears of it, and what they wrote goes out afterwards', async ({
  browser,
  page,
}) => {
  test.slow()
  // One panel asks for the account, although the content arrives behind it.
  const proxy = await startProxy(serviceAddress())
  // Slows the content down, so that it arrives while the login panel is already open.
  proxy.slowDown(100)
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  })
  const ann = await context.newPage()
  await ann.goto(proxy.address)
  await openMenu(ann, 'Post')
  await expect(ann.getByRole('heading', { name: 'Login' })).toBeVisible()
  proxy.slowDown(0)
  await keepApp(ann)
  // The late content must not have opened a second login panel.
  await expect(ann.locator('app-login')).toHaveCount(1)
  await register(ann, 'ended-ann', 'Ann')

  await openMenu(page, 'Login')
  // The same account on a second device. Changing the password there ends the session on the first
  // one.
  await signIn(page, 'ended-ann')
  await button(page, 'Menu').tap()
  await page.getByRole('button', { name: /Ann/ }).first().tap()
  await page.getByRole('textbox', { name: 'Password', exact: true }).fill('secret2')
  await page.getByRole('textbox', { name: 'Re-type the password' }).fill('secret2')
  await button(page, 'Save').tap()
  await expect(button(page, 'Save')).toBeHidden()

  // A post may have several lines, also on a phone.
  const post = ann.getByRole('textbox', { name: 'Write a post' })
  await post.fill('One')
  await post.press('Enter')
  await expect(post).toHaveValue('One\n')
  // The text appears in Ann's list at once, although the service refuses it because her session
  // has ended.
  await write(ann, 'Who learns with me?')
  const alert = ann.locator('app-alert')
  await expect(alert).toContainText('You were logged out')
  // Cancelling must not lose the post: it stays in the list as unsent and can be tried again.
  await alert.getByRole('button', { name: 'Cancel' }).tap()
  await expect(ann.getByText('Not sent')).toBeVisible()
  await button(ann, 'Try Again').tap()
  await alert.getByRole('button', { name: 'Login' }).tap()
  await expect(ann.locator('app-login')).toContainText('You were logged out')
  await signIn(ann, 'ended-ann', 'secret2')
  // After the login the post goes out by itself, without another tap on "Try Again".
  await expect(ann.getByText('Not sent')).toBeHidden()
  await button(page, 'Back').tap()
  await openMenu(page, 'Post')
  // Sending was tried more than once, but the other device must see just one post.
  await expect(message(page, 'Who learns with me?')).toHaveCount(1)
  proxy.close()
  // This context was made by hand, so the test has to close it itself.
  await context.close()
})

test('the bell tells of news although its part of the app came late', async ({ browser }) => {
  const ann = await newDevice('late-ann')
  const bob = await newDevice('late-bob')
  // The friend request is the one piece of news that the bell has to show.
  await bob.call('addFriends', { userId: bob.userId, friendId: ann.userId })
  // With a service worker, the script might be fetched past the route below, and no failure would
  // happen.
  const context = await browser.newContext({ serviceWorkers: 'block', hasTouch: true })
  const page = await context.newPage()
  let failures = 2
  // Starting with 2, the first two requests are aborted and leave 0. The third goes through and
  // leaves -1, so a value below 0 at the end proves that the page asked again after both failures.
  await page.route(/\/news-[\w-]{8}\.js/, route =>
    failures-- > 0 ? route.abort() : route.continue(),
  )
  await open(page)
  await openMenu(page, 'Login')
  await signIn(page, 'late-ann')
  await expect(button(page, 'Notifications: 1')).toBeVisible()
  expect(failures).toBeLessThan(0)
  await context.close()
})

test('what was typed goes on with its learner, and nobody else gets it', async ({ page }) => {
  test.slow()
  const field = page.getByRole('textbox', { name: /^Write a/ }).last()
  const send = button(page, 'Send').last()
  const ann = await newDevice('typing-ann')
  const bob = await newDevice('typing-bob')
  // Only her account is needed, for the login at the end.
  await newDevice('typing-eve')

  await openMenu(page, 'Discussion')
  await field.fill('From a guest')
  await send.tap()
  await expect(heading(page, 'Login')).toBeVisible()
  await button(page, 'Back').last().tap()
  await expect(page.locator('app-login')).toHaveCount(0)
  // Closing the login panel must bring the guest back to the unsent text.
  await expect(field).toHaveValue('From a guest')
  await send.tap()
  await signIn(page, 'typing-ann')
  // The login alone sends nothing: the text is still in the field and waits for another tap.
  await expect(field).toHaveValue('From a guest')
  await send.tap()
  await expect(field).toHaveValue('')
  await button(page, 'Back').last().tap()
  await logOut(page)
  await openMenu(page, 'Discussion')
  await expect(message(page, 'From a guest')).toBeVisible()
  // Once sent, the text must not come back as a draft for the guest who uses the page next.
  await expect(field).toHaveValue('')
  // With an empty field, the button merely leads a guest to the login.
  await send.tap()
  await signIn(page, 'typing-ann')

  const { userId } = ann
  const chat = await ann.call('getConversation', {
    userId,
    userName: undefined,
    otherId: bob.userId,
    otherName: undefined,
  })
  const greeting = { parentId: chat!.id, type: TalkType.reply, userId, content: 'Good morning' }
  // The conversation needs a message by which the test can find it in the list.
  await ann.call('insert', { discussion: Discussion.create(greeting) })
  await open(page)
  await openMenu(page, 'Chat')
  await button(page, 'Conversations').tap()
  await page.locator('app-list-item', { hasText: 'Good morning' }).tap()
  await field.fill('Only for Bob')
  // Ends the session in the browser, so the next attempt to send asks for a login.
  await ann.changePassword('secret2')
  await send.tap()
  await page.locator('app-alert').getByRole('button', { name: 'Login' }).tap()
  // Another account signs in than the one that wrote. The chat has to close, and "Only for Bob"
  // must not turn up in a field that Eve sees.
  await signIn(page, 'typing-eve')
  await expect(page.locator('app-talk-panel')).toHaveCount(0)
  await expect(button(page, 'Menu')).toBeVisible()
  await openMenu(page, 'Discussion')
  await expect(message(page, 'From a guest')).toBeVisible()
  await expect(field).toHaveValue('')
})

test('a notification shows the comment that it is about', async ({ page }) => {
  const devices = [await newDevice('told-ann'), await newDevice('told-bob')] as const
  const content = new Content('dist')
  // An existing question is needed to comment on. The content is closed as soon as its card is
  // read.
  const [card] = content.select(Card, 'frontText <> ? LIMIT 1', '')
  content.close()
  // Comments as the first or second device, without a browser.
  const say = (by: 0 | 1, content: string) => {
    const { userId } = devices[by]
    const entry = { parentId: card!.id, type: TalkType.card, userId, content, appId }
    return devices[by].call('insert', { discussion: Discussion.create(entry) })
  }
  await say(0, 'Why?')
  await say(1, 'Because of this')
  // Awaited one by one, so that they are stored in this order. They push Bob's comment away from
  // the end of the list.
  for (let count = 1; count <= 15; count++) await say(0, `Later ${count}`)
  await openMenu(page, 'Login')
  await signIn(page, 'told-ann')
  await button(page, /^Notifications/).tap()
  await button(page, /told-bob just commented/).tap()
  await expect(message(page, 'Because of this')).toBeInViewport()
  // If the panel had simply scrolled to the newest comment, "Later 15" would be in view.
  await expect(message(page, 'Later 15')).not.toBeInViewport()
})

test('an unfinished text waits for its writer, and a sent one for approval', async ({ page }) => {
  // The list of texts arrives only after the learner's own was sent.
  let letListArrive = () => {}
  const isSent = new Promise<void>(resolve => {
    letListArrive = resolve
  })
  // Holds back only the request for the list, while the one that sends the text passes.
  await page.route('**/dataservice', async (route, request) => {
    if (request.postData()?.includes('|getTopics|')) await isSent
    await route.continue()
  })
  await page.getByRole('tab', { name: 'English' }).tap()
  await tapInTab(button(page, /^Writing/))
  await button(page, 'Create Writing').tap()
  // Guests sign in before the first word.
  await register(page, 'text-writer')
  await page.getByRole('textbox', { name: 'Title' }).fill('My summer')
  await page.getByRole('textbox', { name: 'Content' }).fill('It was hot.')
  await button(page, 'Back').last().tap()
  // The form has to be gone first, or the check below could find the old field and not a restored
  // draft.
  await expect(page.locator('app-text-form')).toHaveCount(0)
  await button(page, 'Create Writing').tap()
  await expect(page.getByRole('textbox', { name: 'Content' })).toHaveValue('It was hot.')
  await button(page, 'Save').tap()
  await expect(page.getByText('Waiting for approval')).toBeVisible()
  // Begins to wait before the list is let through, since the request could otherwise be over
  // before the test listens for it.
  const ratings = page.waitForRequest(request => /getItemInfos/.test(request.postData() ?? ''))
  letListArrive()
  await ratings
  // The list that came late must not push out the text that was just sent.
  await expect(page.getByText('Waiting for approval')).toBeVisible()
  await button(page, 'Create Writing').tap()
  await expect(page.getByRole('textbox', { name: 'Content' })).toHaveValue('')
})

test('a task is answered on its own sheet, and the text waits for an account', async ({ page }) => {
  // The same task comes each time.
  await page.addInitScript(() => {
    Math.random = () => 0
  })
  // Scripts added above take effect only when a page loads, so the app is opened again.
  await open(page)
  const begin = async () => {
    await page.getByRole('tab', { name: 'English' }).tap()
    await tapInTab(button(page, /^Writing/))
    await button(page, /^Letters and stories/).tap()
    await button(page, 'Start').tap()
  }
  await begin()
  // Without "exact", the name would also match "Write a comment".
  const sheet = page.getByRole('textbox', { name: 'Write', exact: true })
  // There is no button while the sheet is empty.
  await expect(button(page, 'Send')).toHaveCount(0)
  await sheet.fill('Dear Tom')
  await button(page, 'Send').tap()
  await register(page, 'letter-writer')
  await expect(sheet, 'the writer can check it first').toHaveValue('Dear Tom')
  await button(page, 'Send').tap()
  await expect(message(page, 'Dear Tom')).toBeVisible()
  await button(page, 'Back').last().tap()
  // A sent text must not stay behind as a draft.
  await expect(sheet).toHaveValue('')

  // What the account has begun is there again with what a guest adds, also after a login among the comments.
  const sendComment = page.locator('app-talk').getByRole('button', { name: 'Send' })
  await sheet.fill('Dear Ann')
  await waitOutDoubleTap(page)
  await button(page, 'Back').tap()
  await button(page, 'Ok').tap()
  await expect(sheet).toHaveCount(0)
  await open(page)
  // The draft "Dear Ann" belongs to the account, so the guest begins with an empty sheet.
  await logOut(page)
  await begin()
  await sheet.fill('PS: Hello')
  await button(page, /^Comment/).tap()
  await sendComment.tap()
  await signIn(page, 'letter-writer')
  await button(page, 'Back').last().tap()
  // The draft of the account comes first, then an empty line and what the guest added. Neither
  // replaces the other.
  await expect(sheet).toHaveValue('Dear Ann\n\nPS: Hello')
})

test('a comment on a task leaves alone what is on its sheet, also after a reload', async ({
  page,
}) => {
  await page.addInitScript(() => {
    Math.random = () => 0
  })
  await newDevice('commenting-writer')
  const sheet = page.getByRole('textbox', { name: 'Write', exact: true })
  const comment = page.getByRole('textbox', { name: 'Write a comment' })
  // Opens the app anew each time, so calling it in the middle of the test is also the reload.
  const begin = async () => {
    await open(page)
    await page.getByRole('tab', { name: 'English' }).tap()
    await tapInTab(button(page, /^Writing/))
    await button(page, /^Letters and stories/).tap()
    await button(page, 'Start').tap()
  }
  await openMenu(page, 'Login')
  await signIn(page, 'commenting-writer')
  await begin()
  await button(page, /^Comment/).tap()
  await comment.fill('A nice task')
  await begin()
  await expect(button(page, /^Comment/)).toBeVisible()
  // The unsent comment must not turn up on the sheet, although both belong to the same task.
  await expect(sheet).toHaveValue('')
  await sheet.fill('Dear commentator')
  await button(page, /^Comment/).tap()
  await expect(comment).toHaveValue('A nice task')
  await comment.fill('Nice')
  await button(page, 'Back').last().tap()
  await expect(sheet).toHaveValue('Dear commentator')
  // While it closes, it still shows what is written.
  await expect(page.locator('app-talk')).toHaveCount(0)
  await button(page, 'Send').tap()
  await expect(message(page, 'Dear commentator')).toBeVisible()
  // Only the sheet was sent. The comment remains a draft in its own field.
  await expect(message(page, 'Nice')).toHaveCount(0)
  await expect(comment).toHaveValue('Nice')
  await button(page, 'Back').last().tap()
  await expect(sheet).toHaveValue('')
  await expect(button(page, 'Send')).toHaveCount(0)
})

test('a learner signs in with the social network', async ({ page }) => {
  const people = { ann: { name: 'Ann Smith', friendIds: [] } }
  // Started first, because the server needs its settings.
  const network = await startSocialNetwork(people, 'ann')
  // A server of its own, as this test needs other settings. Its data lives in memory and ends with
  // it.
  const server = await startServer({
    port: 0,
    database: ':memory:',
    appFolder: process.env.APP_FOLDER,
    social: network.settings,
  })
  await page.goto(server.address)
  await expect(page.locator('#cover')).toHaveCount(0)
  await openMenu(page, 'Login')
  // Begins to wait before the tap, since the greeting may show only briefly.
  const greeting = toast(page, 'Hello Ann Smith')
  await button(page, 'LOGIN WITH FACEBOOK').tap()
  await greeting
  await expect(page.locator('app-login')).toHaveCount(0)
  await server.close()
  await network.close()
})
