/*
 * Plays challenges between two learners and checks what both the browser and the service end up
 * with. A rival is either a second browser page that taps through the app, or a device from
 * newDevice that sends calls straight to the service without a screen. In the latter case a
 * ChallengeRun is built by hand, turned into a game by gameOf and sent with updateChallenge, after
 * which the page signs in as the challenged learner and opens it. Messages that may vanish soon
 * are awaited by a promise that is created before the step that causes them.
 */
import { expect, type Page, type Route } from '@playwright/test'
import { appId } from '../server/testing/device'
import { type ChallengeRun, gameOf } from '../shared/learning/challenge-run'
import { newDevice, newLearner, openMenu, signIn, signUp } from './accounts'
import {
  answerRight,
  answerWrong,
  button,
  heading,
  open,
  serviceAddress,
  test,
  toast,
  waitOutDoubleTap,
} from './app'
import { expectNone, misfits, setTextSize } from './axe'
import { startProxy } from './proxy'

/** Answers the questions, starting with this one. */
async function play(page: Page, from: number, to: number, answer = answerRight) {
  // Both ends are included, so play(page, 2, 10) gives nine answers. Waiting for the heading first
  // keeps an answer from landing on the question before.
  for (let question = from; question <= to; question++) {
    await expect(heading(page, `${question}/10`)).toBeVisible()
    await answer(page)
  }
}

test('two learners play the same questions, and the connection of one of them is cut for a while', async ({
  page,
  browser,
}) => {
  test.slow()
  await signUp(page, 'duel-ann')
  // Only the opponent is given the address of the proxy, so cutting it leaves the first learner
  // connected.
  const proxy = await startProxy(serviceAddress())
  const opponent = await newLearner(browser, 'duel-rob', undefined, proxy.address)
  // This list is empty so far, and must not stay so.
  await button(opponent, 'Challenge').tap()
  await button(opponent, 'My challenges').tap()
  await expect(opponent.getByText('Nothing here yet')).toBeVisible()
  await button(opponent, 'Back').tap()

  // Any other learner may be proposed, so this one is chosen.
  await button(page, 'Challenge').tap()
  await button(page, /^duel-rob/).tap()
  // A busy machine may not answer within the usual time.
  await button(page, /^Challenge info/).tap()
  await page.getByRole('combobox', { name: 'Time per question' }).selectOption('60')
  // The double click must not start two challenges: further down, the opponent's list counts one
  // turn.
  await button(page, 'Play · duel-rob').dblclick()
  // They are shown for a second only.
  await Promise.all([page.getByText('Points for speed').waitFor(), play(page, 1, 1)])
  await expect(button(page, /^Notifications/)).toHaveCount(0)
  // After the app was closed, the challenge continues at its current time.
  await open(page)
  // Wrong answers from here on leave this learner with the one point of the first question, which
  // is the 1 in the final 1 : 9.
  await play(page, 2, 10, answerWrong)
  await expect(heading(page, 'their turn')).toBeVisible()

  await button(opponent, /^My challenges Your turn: 1/).tap()
  await expect(heading(opponent, 'Challenge')).toBeVisible()
  await button(opponent, /duel-ann/).tap()
  await expect(heading(opponent, 'your turn')).toBeVisible()
  await expect(heading(opponent, 'Challenge result')).toBeHidden()
  await expect(heading(opponent, 'How the questions went')).toBeHidden()
  await button(opponent, 'Play').tap()
  await expect(heading(opponent, '1/10')).toBeVisible()
  // The first question is on the screen but not answered yet. The recorded answer of the other
  // learner takes it, and the remaining nine questions have to work with what the page has already
  // received.
  proxy.cut()
  await expect(opponent.getByText('duel-ann was quicker')).toBeVisible()
  await play(opponent, 2, 10)
  await expect(heading(opponent, 'You win')).toBeVisible()
  await expect(heading(opponent, 'Challenge result')).toBeVisible()
  await expect(opponent.getByText('1 : 9')).toBeVisible()
  await expect(opponent.getByText('The result is kept here')).toBeVisible()

  // The result can't have got through the cut connection, so the first learner must still see the
  // opponent in the list.
  await expect(page.locator('app-challenges app-person', { hasText: 'duel-rob' })).toBeVisible()
  await expect(page.getByText('Your challenge is still running')).toBeHidden()
  proxy.mend()
  // The app tries to reach the service again after ever longer pauses.
  await expect(opponent.getByText('The result is kept here')).toBeHidden({ timeout: 60_000 })
  await expect(button(opponent, 'Chat')).toBeVisible()
  // Whoever has waited there sees how it ended.
  await expect(heading(page, 'You lose')).toBeVisible()
  await expect(page.getByText('1 : 9')).toBeVisible()
  await button(page, 'Back').last().tap()
  await button(page, 'Complete').tap()
  await expect(button(page, /duel-rob/)).toBeVisible()
  await opponent.context().close()
  proxy.close()
})

test('a low laptop shows two rows of opponents, and large text keeps long names whole', async ({
  page,
}) => {
  for (const name of ['eve', 'joe', 'kim', 'lea', 'max']) await newDevice(`rows-${name}`)
  await page.setViewportSize({ width: 1280, height: 650 })
  await signUp(page, 'rows-ann', 'Ann Christopherson')
  await button(page, 'Challenge').tap()
  // Counting starts at zero, so this is the sixth opponent. A ratio of 1 asks for the whole of it,
  // which takes a second row that fits into the 650 pixels of height.
  await expect(page.locator('app-opponent').nth(5)).toBeInViewport({ ratio: 1 })
  await page.setViewportSize({ width: 390, height: 844 })
  await setTextSize(page, 32)
  const name = page.locator('app-versus').getByText('Ann Christopherson')
  await expect(name).toBeInViewport({ ratio: 1 })
  // Other words that misfits may report don't matter here, so the list is reduced to the long
  // surname.
  const broken = async () => (await misfits(page)).filter(word => word === 'Christopherson')
  await expectNone(broken, 'the board')
})

test('a new challenge that a call has interrupted reaches nobody', async ({ page }) => {
  await signUp(page, 'called-ann')
  const rob = await newDevice('called-rob')
  await button(page, 'Challenge').tap()
  await button(page, /^called-rob/).tap()
  await button(page, 'Play · called-rob').tap()
  await play(page, 1, 1)
  await expect(heading(page, '2/10')).toBeVisible()
  // The time stands still until the question is drawn.
  await page.waitForTimeout(1000)
  // The message is waited for before the clock jumps, as it could be gone again by the time of a
  // later look.
  const told = toast(page, 'You were away for too long')
  // Puts the page's clock five minutes ahead (300,000 ms), as if the app had been in the
  // background for so long. Timers keep their pace, because Date.now alone is replaced.
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 300_000
  })
  await told
  await expect(heading(page, 'Challenge')).toBeVisible()
  await expect(page.getByText('Your challenge is still running')).toBeHidden()
  const asked = { userId: rob.userId, appId, before: -1 }
  // The service is asked in the name of the opponent, because the page of the challenger can't
  // show whether something was sent.
  expect(await rob.call('getMyBeChallengeCoupleInfos', asked)).toEqual([])
})

test('a challenge that was rejected on another device is not won on this one', async ({ page }) => {
  const [host, other] = [await newDevice('gone-ann'), await newDevice('gone-rob')]
  const quiz = {
    ...{ id: 7, parentId: 1, topicId: 1, topicName: '', hint: '', level: 0, correctIndex: 0 },
    ...{ questionText: 'Is it so?', questionImage: '', questionSound: '' },
    answers: ['yes', 'no'].map((a, i) => ({ a, i })),
  }
  // The host has already taken the only question with index 1, "no", while index 0, "yes", is
  // right. One right answer would therefore win, which makes a wrongly granted victory visible.
  const run: ChallengeRun = {
    ...{ id: 'a', userId: host.userId, appId, timePerQuestion: -1, rivals: {}, since: 1 },
    players: [host, other].map(({ userId }) => [userId, '']),
    quizzes: [quiz],
    turns: [{ right: false, index: 1, time: 1 }],
  }
  // Sends the run as the host and returns a function that deletes it again as the challenged
  // learner. The ids for this come from the reply of the service, so each rejection belongs to the
  // challenge that was sent just before.
  const sendChallenge = async () => {
    const [couple] = await host.call('updateChallenge', { userId: host.userId, game: gameOf(run) })
    const { id = '', gameId } = couple!
    return () => other.call('deleteChallengeInfo', { id, gameId })
  }
  const message = () => toast(page, 'This challenge no longer exists')
  /** Waits for the panel's own question about the challenge, so that the next one is asked by "Play". */
  const openChallenge = async () => {
    // Listening starts before the taps, since the response may arrive while the heading is still
    // being awaited.
    const renewed = page.waitForResponse(response =>
      Boolean(response.request().postData()?.includes('getChallengeCoupleInfo')),
    )
    await button(page, /^My challenges/).tap()
    await page
      .locator('app-challenges')
      .getByRole('button', { name: /gone-ann/ })
      .tap()
    await expect(heading(page, 'your turn')).toBeVisible()
    await renewed
  }

  let reject = await sendChallenge()
  await openMenu(page, 'Login')
  await signIn(page, 'gone-rob')
  await button(page, 'Challenge').tap()
  await openChallenge()
  // The panel has had its answer by now, so it still offers "Play" for a challenge that the
  // service no longer has.
  await reject()
  let refusal = message()
  await button(page, 'Play').tap()
  await refusal
  await expect(page.locator('app-challenges app-person')).toHaveCount(0)

  // In the second round the challenge disappears later, when its question is already open.
  reject = await sendChallenge()
  // The comments, above which the notification was opened, make way for the game.
  await open(page)
  await openMenu(page, 'Discussion')
  const comments = page.locator('app-talk-panel')
  await comments.getByRole('button', { name: 'Notifications' }).tap()
  await button(page, /gone-ann has sent you a challenge/)
    .first()
    .tap()
  await button(page, 'Play').tap()
  await expect(heading(page, '1/1')).toBeVisible()
  await reject()
  refusal = message()
  // This is the right answer, and it must bring the refusal instead of a win.
  await button(page, 'yes').tap()
  await refusal
  await expect(heading(page, 'You win')).toBeHidden()
})

test('the clock waits for the screen and its formulas, and a challenge can be left although the next screen was missing', async ({
  browser,
}) => {
  const [host, other] = [await newDevice('slow-ann'), await newDevice('slow-rob')]
  const quiz = {
    ...{ id: 7, parentId: 1, topicId: 1, topicName: '', hint: '', level: 0, correctIndex: 0 },
    ...{ questionText: '\\(x^2 = 4\\)', questionImage: '', questionSound: '' },
    answers: ['yes', 'no'].map((a, i) => ({ a, i })),
  }
  // Neither side has played yet. The time per question is 4, which is less than the two pauses of
  // five seconds below, so a clock that starts too early would run out.
  const run: ChallengeRun = {
    ...{ id: 'a', userId: host.userId, appId, timePerQuestion: 4, rivals: {}, since: 1 },
    players: [host, other].map(({ userId }) => [userId, '']),
    quizzes: [quiz, { ...quiz, id: 8 }],
    turns: [],
  }
  await host.call('updateChallenge', { userId: host.userId, game: gameOf(run) })
  // Requests that a service worker handles can pass by the routes of Playwright, so it is blocked
  // for the files below to be held back.
  const context = await browser.newContext({ serviceWorkers: 'block', hasTouch: true })
  const page = await context.newPage()
  // Such a connection may recover at any time, or never.
  await context.route('**/mathjax/startup.js', () => {})
  await open(page)
  await openMenu(page, 'Login')
  await signIn(page, 'slow-rob')
  // From the notice, without the screen of challenges.
  await button(page, /^Notifications/).tap()
  await button(page, /slow-ann has sent you a challenge/)
    .first()
    .tap()
  const slowly = async (route: Route) => {
    await page.waitForTimeout(5000)
    await route.continue()
  }
  // This holds up the screen of the game once; later requests for it go through at once.
  await context.route('**/game-activity-*', slowly, { times: 1 })
  await button(page, 'Play').tap()
  await expect(heading(page, '1/2')).toBeVisible()
  // The typesetter's script is still held back, so the formula isn't drawn. The clock has to wait
  // for it, and the answer must still be possible after these five seconds.
  await page.waitForTimeout(5000)
  expect(await button(page, 'yes').isEnabled()).toBe(true)
  await button(page, 'yes').tap()
  // The words could be read all this time.
  await expect(page.getByText(/Points for speed \+[12]/)).toBeVisible()
  await expect(heading(page, '2/2')).toBeVisible()

  // The screen that follows the game is missing at first. Leaving then fails with a message, and
  // has to work once the routes are gone.
  await context.route('**/challenge-activity-*', route => route.fulfill({ status: 404 }))
  await button(page, 'Back').tap()
  await button(page, 'Ok').tap()
  await expect(page.getByText('There may be a new version')).toBeVisible()
  await button(page, 'Cancel').tap()
  await context.unrouteAll()
  await button(page, 'Back').last().tap()
  await expect(heading(page, 'You lose')).toBeHidden()
  // Without a pause, this tap and the one before could be taken for a double tap.
  await waitOutDoubleTap(page)
  await button(page, 'Back').tap()
  await expect(heading(page, 'Challenge')).toBeVisible()
  await context.close()
})
