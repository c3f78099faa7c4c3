/*
 * Tests the exam content of the app in a browser: the choices of a first visit, tests and their
 * score, swipes, passages, speech and recordings, words and lessons. Most tests begin with choose,
 * which answers the dialogs of the first visit, and go on with openTest. What is spoken or played
 * can't be heard by a test, so speakAloud and noteSounds replace browser objects and collect texts
 * or addresses in arrays on window, which said and heard read back. Both run as init scripts,
 * which take effect only when a page loads, so open has to follow them.
 */
import { expect, type Page, type Route } from '@playwright/test'
import { openMenu, signUp } from './accounts'
import {
  answerRight,
  answerWrong,
  button,
  enlarge,
  goOffline,
  heading,
  leaveGame,
  open,
  swipe,
  tapFirstWord,
  tapInTab,
  tapToReload,
  test,
  waitOutDoubleTap,
} from './app'

/** Replaces speech synthesis: records the texts, and finishes quickly. */
function speakAloud(voices: { lang: string }[] = []) {
  // This function is sent to the browser as text, so it can use only its parameter and what the
  // page offers. Each load starts with a new, empty list.
  const said: string[] = []
  const speechSynthesis = {
    speaking: true,
    pending: false,
    getVoices: () => voices,
    cancel: () => {},
    speak(utterance: SpeechSynthesisUtterance) {
      said.push(utterance.text)
      // The start is reported at once and the end after 20 ms, so a conversation of several lines
      // goes on without the time that real speech takes. Only the on... handlers are called, since
      // no event is really dispatched.
      utterance.onstart?.(new Event('start') as SpeechSynthesisEvent)
      setTimeout(() => utterance.onend?.(new Event('end') as SpeechSynthesisEvent), 20)
    },
  }
  // A plain assignment would not replace this read-only property. It stays configurable, so the
  // function may run twice in one page, as it does in the test that adds a second list of voices.
  Object.defineProperty(window, 'speechSynthesis', { value: speechSynthesis })
  Object.assign(window, { said })
}

/**
 * Gives a copy of the list as it is at that moment, so callers poll it while speech is still going
 * on.
 */
const said = (page: Page) => page.evaluate(() => (window as unknown as { said: string[] }).said)

/** Without its recordings, a device that has no voice shows what it would say. */
const blockRecordings = (page: Page) => page.route('**/media/**', route => route.abort())

/** Notes the recordings that were played to their end. */
function noteSounds() {
  const heard: string[] = []
  // Catches the sounds that the page makes with new Audio(address), but not audio elements in its
  // markup.
  class NotedAudio extends Audio {
    constructor(address: string) {
      super(address)
      // "ended" comes only when a sound has played through, so one that was stopped or failed to
      // load is not noted.
      this.addEventListener('ended', () => heard.push(address))
    }
  }
  Object.assign(window, { heard, Audio: NotedAudio })
}

const heard = (page: Page) => page.evaluate(() => (window as unknown as { heard: string[] }).heard)

/**
 * Keeps to the strip that is shown, as the score has another place on a wide screen.
 */
const score = (page: Page) => page.locator('app-score-strip:visible strong')

/** On the first visit, chooses the native language and the content. */
async function choose(page: Page, content: string, language = 'Deutsch') {
  // Choosing a language can load the page again, as Français does in the tests below. This
  // function doesn't wait for that, so it suits only a language that keeps the page.
  await page.getByRole('radio', { name: language }).tap()
  await button(page, 'Start now').tap()
  // The buttons for the content come up right after a tap, and the next tap must not count as the
  // second half of a double tap.
  await waitOutDoubleTap(page)
  await button(page, content).tap()
  await expect(heading(page, content)).toBeVisible()
  // While the databases are still opening, a layer appears after a moment and takes all taps.
  await page.waitForTimeout(400)
  await expect(page.locator('app-loading-layer')).toHaveCount(0)
}

/** The topic's row in the list. The big button above may have the same name. */
const openTest = (page: Page, name: string) =>
  tapInTab(page.locator('app-topic-item').getByRole('button', { name }).first())

test('the language and the content are asked once, and closing the question is an answer', async ({
  page,
}) => {
  await expect(page.getByRole('radio', { name: 'Deutsch' })).toBeVisible()
  await expect(page.getByRole('radio', { name: 'English' })).toHaveCount(0)
  // The first Escape closes the question for the language and brings up the one for the content,
  // the second closes that too. Neither may return after a reload.
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog', { name: 'Select content' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await open(page)
  await expect(button(page, /^Start now Photographs 1/).first()).toBeVisible()
  // An absent dialog satisfies the next check at once, so it first gets half a second in which it
  // could still appear.
  await page.waitForTimeout(500)
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a game that is begun while the app starts is not covered by the question for the content', async ({
  page,
}) => {
  await page.getByRole('radio', { name: 'Français' }).tap()
  // The wait begins before the tap, or the load event could pass unnoticed.
  const loaded = page.waitForEvent('load')
  await button(page, 'Start now').tap()
  await loaded
  // Tapped as soon as the page has loaded, to be ahead of the question for the content. That
  // question must then wait until the game has been left.
  await button(page, /^Commencer Photographs 1/).tap()
  await expect(page.locator('app-question')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await button(page, 'Retour').tap()
  await button(page, 'OK').tap()
  await expect(page.getByRole('dialog', { name: 'Choisir le contenu' })).toBeVisible()
})

test('the chosen content is offered first, and is the current one of a list in the order of its language', async ({
  page,
}) => {
  await page.getByRole('radio', { name: 'Français' }).tap()
  await tapToReload(page, button(page, 'Start now'))
  const choice = page.getByRole('dialog', { name: 'Choisir le contenu' }).getByRole('button')
  // In French order, É sorts like E and comes before L and M. A comparison by character codes
  // would put "Écoute" last.
  await expect(choice).toHaveText(['Écoute', 'Lecture', 'Mots'])
  await expect(choice.first()).toBeFocused()
  await waitOutDoubleTap(page)
  await choice.nth(1).tap()
  await expect(button(page, /^Commencer Incomplete sentences 1/).first()).toBeVisible()
  await button(page, 'Choisir le contenu').tap()
  // The focus now shows the current content, "Lecture" at index 1, and no longer the first entry.
  await expect(choice.nth(1)).toBeFocused()
})

test('on a laptop, the Tab key reaches the buttons below the topics after these', async ({
  page,
}) => {
  await choose(page, 'Reading')
  await page.setViewportSize({ width: 1366, height: 768 })
  // The big button above can have the same name as the topic's row, so the last match is the one
  // in the list. From there, each Tab must reach exactly the next button named.
  await button(page, /Incomplete sentences 2/)
    .last()
    .focus()
  for (const next of ['Tips & tricks', 'Select content']) {
    await page.keyboard.press('Tab')
    await expect(button(page, next)).toBeFocused()
  }
})

test('a test asks each question once, back and forth, and gives a score', async ({ page }) => {
  // Without recordings, the sentences are shown as text, so the names of the answer buttons can be
  // checked.
  await blockRecordings(page)
  await choose(page, 'Listening')
  await expect(score(page)).toHaveText(['0', '0', '0'])
  await openTest(page, 'Photographs 1')

  const cells = page.locator('app-question-numbers button')
  await expect(cells).toHaveCount(6)
  await expect(page.getByText('You can read it instead')).toBeVisible()
  await expect(button(page, /^A A bicycle/)).toBeVisible()
  await answerWrong(page)
  await expect(page.getByText('Wrong answer', { exact: true })).toBeVisible()

  // Index 5 is question 6, which is answered out of turn here so that the game has to skip it
  // later.
  await cells.nth(5).tap()
  await expect(cells.nth(5)).toHaveAttribute('aria-current', 'true')
  await answerRight(page)
  // Given answers don't change, and the game continues with the open questions.
  await cells.first().tap()
  await expect(page.getByText('Wrong answer', { exact: true })).toBeVisible()
  await button(page, 'Continue').tap()
  // Questions 1 and 6 are answered already, so Continue leads from 2 to 5 and then to the result,
  // not to 6 again.
  for (let question = 2; question <= 5; question++) {
    await expect(cells.nth(question - 1)).toHaveAttribute('aria-current', 'true')
    await answerRight(page)
    await button(page, 'Continue').tap()
  }

  // Only question 1 was answered wrongly. No level is given while other parts are still listed as
  // not taken.
  await expect(page.getByRole('heading', { name: '5 of 6 right' })).toBeVisible()
  await expect(page.getByText(/Level/)).toHaveCount(0)
  const total = await page.locator('app-score-panel strong').innerText()
  await expect(page.getByText(/^Not taken yet: .*Talks/)).toBeVisible()
  const onlyFirst = page.getByText('Only your first answer to each question counts')
  await expect(onlyFirst).toHaveCount(0)
  // The right answer in this repetition must not raise the score, which is compared with the total
  // noted before it.
  await button(page, 'Re-play').tap()
  await answerRight(page)
  await leaveGame(page)
  await expect(onlyFirst).toBeVisible()
  await button(page, 'Home').tap()
  await expect(score(page).first()).toHaveText(total)
  // Equal totals would prove little if both were 0, so the score must also have grown.
  expect(Number(total)).toBeGreaterThan(0)
  // Words come between two tests, although they are in another package.
  await expect(button(page, /^Start now Words/).first()).toBeVisible()

  await open(page)
  await expect(heading(page, 'Listening')).toBeVisible()
  await expect(score(page).first()).toHaveText(total)
  // On a laptop, it stands elsewhere.
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect(score(page).first()).toHaveText(total)
})

test('a review of wrong answers is no test, also when it is played again', async ({ page }) => {
  await choose(page, 'Listening')
  await openTest(page, 'Photographs 1')
  await answerWrong(page)
  await leaveGame(page)
  await button(page, 'Still incorrect: 1 question').tap()
  // Continue starts the review, and Re-play, offered by its result, starts it again. The missing
  // row of question numbers tells a review from a test in both rounds.
  for (const next of ['Continue', 'Re-play']) {
    await button(page, next).tap()
    await expect(page.locator('app-question')).toBeVisible()
    await expect(page.locator('app-question-numbers')).toHaveCount(0)
    await answerRight(page)
    await button(page, 'Continue').tap()
    await expect(heading(page, 'Practice result')).toBeVisible()
  }
})

test('a swipe turns the questions of a test, but two fingers do not', async ({ page }) => {
  await choose(page, 'Listening')
  await openTest(page, 'Photographs 2')
  const cells = page.locator('app-question-numbers button')
  await expect(cells).toHaveCount(6)
  // A swipe from x = 60 to 330 goes back. From the first of six questions it leads round to the
  // last, index 5, and the second swipe leads to index 4.
  for (const position of [5, 4]) {
    await swipe(page, 60, 330)
    await expect(cells.nth(position)).toHaveAttribute('aria-current', 'true')
  }
  // A gesture with two fingers enlarges the page, so the question at index 4 has to stay.
  await enlarge(page)
  await expect(cells.nth(4)).toHaveAttribute('aria-current', 'true')
})

test('a swipe along the numbers of a test only moves these', async ({ page }) => {
  await choose(page, 'Reading')
  await openTest(page, 'Incomplete sentences 1')
  const numbers = page.locator('app-question-numbers button')
  // The swipes have to run through the middle of the row, since elsewhere on the page they would
  // turn the questions.
  const { height, y } = (await numbers.first().boundingBox())!
  // Before the first number, too, where browsers would go back.
  for (const isForth of [false, true, false, true, true, true, true, true, true]) {
    await swipe(page, isForth ? 330 : 40, isForth ? 40 : 330, y + height / 2)
    // However far the row moves, the current question stays the first until a number is tapped.
    await expect(numbers.first()).toHaveAttribute('aria-current', 'true')
  }
  await expect(numbers.last()).toBeInViewport()
  // While the row still moves from a swipe, browsers take a tap only to stop it.
  await page.waitForTimeout(1000)
  await numbers.last().tap()
  await expect(numbers.last()).toHaveAttribute('aria-current', 'true')
})

test('a text waits half-answered in a test, and only what was answered counts', async ({
  page,
}) => {
  await choose(page, 'Reading')
  await page.getByRole('tab', { name: 'Passages' }).tap()
  await openTest(page, 'Reading 1')
  const parts = page.locator('app-passage-question app-question')
  await expect(parts.first()).toBeVisible()
  // The first answer may lie where the test was tapped.
  await waitOutDoubleTap(page)
  // Answers the first and the third part, so that an open part lies between two given answers.
  for (const part of [0, 2]) await parts.nth(part).getByRole('button').first().tap()
  const numbers = page.locator('app-question-numbers button')
  // Goes back from the first text to the last and then forth again, so the half-answered text is
  // left and shown once more.
  await swipe(page, 30, 360, 200)
  await expect(numbers.last()).toHaveAttribute('aria-current', 'true')
  await swipe(page, 360, 30, 200)
  await expect(numbers.first()).toHaveAttribute('aria-current', 'true')
  // Given answers are locked and the open part can still be answered, so the text came back just
  // as it was left.
  await expect(parts.nth(0).getByRole('button').first()).toBeDisabled()
  await expect(parts.nth(1).getByRole('button').first()).toBeEnabled()
  await expect(parts.nth(2).getByRole('button').first()).toBeDisabled()
  // While the page still moves from a swipe, browsers take a tap only to stop it.
  await page.waitForTimeout(1000)
  await leaveGame(page)
  // Two parts were answered, so the result is out of 2, without the open part. The number of right
  // ones is left open, because the first button of a part may be right or wrong.
  await expect(page.getByRole('heading', { name: /^\d of 2 questions right$/ })).toBeVisible()
})

test('a conversation is heard, each line in the voice of its speaker, and can be read after the answer', async ({
  page,
}) => {
  await page.addInitScript(speakAloud)
  await open(page)
  await choose(page, 'Listening')
  await page.getByRole('tab', { name: 'Dialogues' }).tap()
  await openTest(page, 'Conversations 1')
  await expect(page.getByText("What is the woman's problem?")).toBeVisible()
  await button(page, 'Listen').tap()
  // One text is spoken for each line of the conversation, so four lines give four entries.
  await expect.poll(async () => (await said(page)).length).toBe(4)
  expect((await said(page))[0]).toMatch(/^Hello, I ordered a desk lamp/)
  // The text would give away what should be heard, so it stays hidden until the question is
  // answered.
  await expect(page.getByText(/Hello, I ordered a desk lamp/)).toHaveCount(0)
  await answerRight(page)
  await expect(page.getByText(/Hello, I ordered a desk lamp/)).toBeVisible()

  // On a laptop, it stands beside its questions, and they keep their places too.
  await page.setViewportSize({ width: 1280, height: 800 })
  await button(page, 'Continue').tap()
  await waitOutDoubleTap(page)
  const answer = (part: number) =>
    page.locator('app-passage-question .choices').nth(part).getByRole('button').first()
  const sound = (await button(page, /^Listen/).boundingBox())!
  // The right edge of the sound button lies left of the answers, so the two stand side by side.
  expect(sound.x + sound.width).toBeLessThan((await answer(0).boundingBox())!.x)
  // The middle part is answered last, so that an explanation can appear above it at the moment of
  // the tap.
  await answer(0).tap()
  await answer(2).tap()
  // Scrolled into view beforehand, because a tap on a button out of view would scroll the page
  // itself and change the place that is compared.
  await answer(1).evaluate(element => element.scrollIntoView({ block: 'center' }))
  const place = await answer(1).boundingBox()
  await answer(1).tap()
  await expect(page.locator('.why')).toHaveCount(3)
  await expect(button(page, 'Continue')).toBeVisible()
  // This comparison doesn't retry, so the checks before it first wait for all three explanations
  // and the Continue button.
  expect(await answer(1).boundingBox(), 'explanations appear above').toEqual(place)
})

test('a device without a voice plays recordings, offline too once they are downloaded', async ({
  page,
}) => {
  await page.addInitScript(noteSounds)
  await open(page)
  await choose(page, 'Listening')
  await openTest(page, 'Photographs 1')
  // The address is noted once the recording has played to its end, and no text may stand in for
  // it.
  await expect.poll(() => heard(page)).toEqual([expect.stringMatching(/^\/media\/speech\//)])
  await expect(page.getByText(/^A\. /)).toHaveCount(0)

  // Loading the app again empties the list of heard sounds, so the one entry expected below comes
  // from the offline game alone.
  await open(page)
  const other = page.locator('app-topic-item').filter({ hasText: 'Photographs 2' })
  await tapInTab(other.getByRole('button', { name: 'See all' }))
  await button(page, 'Download media').tap()
  await button(page, 'Ok').tap()
  await goOffline(page)
  await button(page, 'Start').tap()
  // A blob address means that the sound was made from data already in the browser, as it has to be
  // without a network.
  await expect.poll(() => heard(page)).toEqual([expect.stringMatching(/^blob:/)])
  await expect(page.getByText(/^A\. /)).toHaveCount(0)
})

/**
 * Aborting makes a request fail at once. The empty handler never answers it, so the request stays
 * open and the app has to stop waiting by itself.
 */
const faults: Readonly<Record<string, (route: Route) => unknown>> = {
  'without a network': route => route.abort(),
  'on a connection that hangs': () => {},
}

for (const [moment, lose] of Object.entries(faults)) {
  test(`one moment ${moment} turns only one question into reading`, async ({ page }) => {
    await page.addInitScript(noteSounds)
    await open(page)
    await choose(page, 'Listening')
    const needed = /\/media\/speech\/|\/tavrin\/alive/
    // The fault is set only after the app has started and the content is chosen, so it strikes
    // just the requests of the test.
    await page.route(needed, lose)
    await openTest(page, 'Photographs 1')
    await expect(page.getByText(/You hear it as soon as there is a network/)).toBeVisible()
    const sentences = button(page, /^[A-D] \w+/)
    await expect(sentences).toHaveCount(4)
    // The fault ends here. The next question must be heard again, and the list has exactly one
    // entry because the first question never played.
    await page.unroute(needed)
    await button(page, 'Question 2').tap()
    await expect.poll(() => heard(page)).toHaveLength(1)
    await expect(sentences).toHaveCount(0)
  })
}

test('words of the exam and of every day are learnt, and advice is at hand', async ({ page }) => {
  await choose(page, 'Reading')
  // Other tabs can have buttons with the same names, so these are looked for only in the open
  // panel.
  const sentences = page.getByRole('tabpanel', { name: 'Sentences' })
  await sentences.getByRole('button', { name: 'Tips & tricks' }).tap()
  await expect(page.getByText(/Part 5/).first()).toBeVisible()
  await button(page, 'Back').tap()

  await sentences.getByRole('button', { name: 'Select content' }).tap()
  await button(page, 'Words').tap()
  await expect(heading(page, 'Words')).toBeVisible()
  const topics = page.getByRole('tabpanel', { name: 'Words' }).locator('app-topic-item')
  await expect(topics).toHaveText([/Words/, /Vocabulary/])
  await page.getByRole('tab', { name: 'Words' }).tap()
  // The topics are right already before the tap, so the check would pass at once. The pause gives
  // a wrong change the time to show.
  await page.waitForTimeout(500)
  await expect(topics, 'the tab has no other content').toHaveText([/Words/, /Vocabulary/])
  await openTest(page, 'Words')
  await expect(page.getByText('1/10')).toBeVisible()
  await answerRight(page)
  await expect(page.getByText('Correct answer', { exact: true })).toBeVisible()
  await button(page, 'Back').tap()
  await button(page, 'Ok').tap()
  await button(page, 'Home').tap()

  await openTest(page, 'Vocabulary')
  // Vocabulary opens a further list of topics and not a game, so the first of these has to be
  // opened too.
  await page.locator('app-topic-item').first().getByRole('button').first().tap()
  await expect(page.locator('app-question')).toBeVisible()
})

test('a word that was looked up is kept as a card', async ({ page }) => {
  await choose(page, 'Reading')
  await openTest(page, 'Incomplete sentences 1')
  await button(page, 'Dictionary').tap()
  await tapFirstWord(page)
  // The translation is marked "de" because choose takes Deutsch unless told otherwise.
  await expect(page.getByRole('status').filter({ hasText: 'de: ' })).toBeVisible()

  // Without loading the page again, which could be faster than the app stores the word.
  await button(page, 'Back').tap()
  await button(page, 'Ok').tap()
  // The card is looked for after signing up, so the word that was stored as a guest has to be
  // there with the account too.
  await signUp(page, 'reader')
  await page.getByRole('tab', { name: 'My data' }).tap()
  await expect(button(page, /^Dictionary/)).toBeVisible()
})

test('words are read aloud by themselves, unless the device has no voice for English', async ({
  page,
}) => {
  const silent = page.getByText('This device has no voice for this text')
  await page.addInitScript(speakAloud)
  await open(page)
  await choose(page, 'Words')
  // Only multiple choice begins with an English word.
  await openTest(page, 'Words')
  await button(page, 'Settings').tap()
  await page.locator('app-game-types').getByText('Spelling', { exact: true }).tap()
  await page.getByText('Questions with Speech').tap()
  await button(page, 'Close').tap()
  await expect(page.locator('app-choice-question')).toBeVisible()
  // Nothing was tapped to listen, so any text in the list was read aloud by the app itself.
  await expect.poll(async () => (await said(page)).length).toBeGreaterThan(0)
  await expect(silent).toHaveCount(0)

  await blockRecordings(page)
  // In the first half the list of voices is empty, and the app speaks all the same. A list that
  // names only a German voice tells it that English is missing, and with the recordings blocked
  // only the message is left.
  await page.addInitScript(speakAloud, [{ lang: 'de-DE' }])
  await open(page)
  await openTest(page, 'Words')
  await expect(silent).toBeVisible()
  // The message is awaited first, so the list is read when the app has already decided not to
  // speak.
  expect(await said(page)).toEqual([])
})

test('a lesson has its film above the text, and something to try below', async ({ page }) => {
  await choose(page, 'Reading')
  await openMenu(page, 'Classes')
  await button(page, /^Know your test/).tap()
  await page.getByRole('tab', { name: 'Lesson' }).tap()
  await button(page, /^The seven parts/).tap()
  // The film is a page of its own in an iframe, so its text can only be found through the frame.
  const film = page.frameLocator('iframe')
  await expect(film.getByText('1. Photographs')).toBeVisible()
  // The lesson offers the same kind of topic row as the main lists, so openTest works here as
  // well.
  await openTest(page, 'Photographs 1')
  await expect(page.locator('app-question')).toBeVisible()
})
