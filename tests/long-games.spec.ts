/*
 * Plays several kinds of games in a browser on the page game.html, whose query picks the cards and
 * the mode. What the learner sees is checked against what was stored, which the tests read through
 * a function that the page puts on its own window. Speech, microphone and clock are replaced where
 * a test would otherwise depend on the machine.
 */
import { expect, type Page, test } from '@playwright/test'
import { button, heading, leaveGame, swipe } from './app'

const address = '/tests/pages/game.html'

/** The results by card, and the number of answers that are stored but not saved as a practice yet. */
const kept = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { kept(): Promise<{ histories: string[]; noted?: number }> }).kept(),
  )

/**
 * The page sorts the results, so a test can compare them without knowing the order of the cards.
 */
const histories = async (page: Page) => (await kept(page)).histories

test('words are put together from tiles, or typed', async ({ page }) => {
  await page.goto(`${address}?game=4`)
  const tile = (letter: string) => page.locator('.tile').getByText(letter, { exact: true })
  await expect(page.getByText('1/2')).toBeVisible()
  for (let question = 0; question < 2; question++) {
    // The two cards may come in either order: "cold" is made from tiles and "Tuesday" is typed,
    // for which lower case is enough.
    if (await page.getByRole('textbox').isVisible()) {
      await page.keyboard.type('tuesday')
      await page.keyboard.press('Enter')
    } else {
      for (const letter of 'co') await tile(letter).tap()
      // A tap on a letter in the answer takes it back: c, o, without the o again, then o, l, d
      // gives "cold".
      await page.getByRole('group', { name: 'Your answer' }).getByText('o').tap()
      for (const letter of 'old') await tile(letter).tap()
    }
    await expect(page.getByText('Correct answer', { exact: true })).toBeVisible()
    await button(page, 'Continue').tap()
  }
  await expect(heading(page, 'Practice result')).toBeVisible()
  expect(await histories(page)).toEqual(['1', '1'])
})

const explanation = (page: Page) => page.getByRole('group', { name: 'Explanation' })

test('a passage is judged as a whole, with what was only typed', async ({ page }) => {
  await page.goto(`${address}?game=15`)
  await button(page, 'Bookmark').tap()
  await expect(button(page, 'Un-bookmark')).toBeVisible()
  await button(page, 'Settings').tap()
  await expect(page.getByText('Font size')).toBeVisible()
  await expect(page.getByText('Your preferred games')).toHaveCount(0)
  await button(page, 'Close').tap()
  // The field is left without Enter, but its text counts as an answer: the warning below speaks of
  // 1 open question, not of 2.
  await page.getByRole('textbox').fill('Sunday')
  await button(page, 'Clouds').tap()
  await button(page, 'Submit').tap()
  await expect(page.getByText('You have 1 unanswered question, submit anyway?')).toBeVisible()
  await button(page, 'Cancel').tap()
  await button(page, 'By car').tap()
  await button(page, 'Submit').tap()
  await expect(explanation(page).getByText('2 Correct – 1 Incorrect')).toBeVisible()
  await leaveGame(page)
  await expect(page.getByRole('heading', { name: '2 of 3 questions right' })).toBeVisible()
  // Four cards have a result, the passage and its three questions. "Sunday" and "Clouds" give the
  // ones, "By car" a zero, and the passage another zero, since a single wrong answer spoils the
  // whole.
  expect(await histories(page)).toEqual(['0', '0', '1', '1'])
})

test('a text and its questions scroll by themselves, and keep their places', async ({ page }) => {
  await page.goto(`${address}?game=15`)
  await page.getByRole('textbox').fill('Sunday')
  await page.keyboard.press('Enter')
  await button(page, 'A castle').tap()
  const last = page.locator('.choices button', { hasText: 'By train' })
  await last.scrollIntoViewIfNeeded()
  // Measured after scrolling, so the tap further down needs no scrolling of its own, and a changed
  // place would come from the app.
  const place = await last.boundingBox()
  await button(page, 'More room for the text').tap()
  await expect(last).toBeHidden()
  await expect(button(page, 'Submit')).toBeInViewport({ ratio: 1 })
  await button(page, 'More room for the questions').tap()
  expect(await last.boundingBox()).toEqual(place)
  // The third answer brings the explanations without Submit, as "Sunday" was confirmed with Enter
  // this time.
  await last.tap()
  await expect(explanation(page).getByText('2 Correct – 1 Incorrect')).toBeVisible()
  await expect(page.getByText('"Nothing but clouds, and a very wet sheep."')).toBeVisible()
  expect(await last.boundingBox(), 'explanations appear above').toEqual(place)
})

test('leaving a passage keeps what was answered', async ({ page }) => {
  await page.goto(`${address}?game=15`)
  await button(page, 'Clouds').press('Enter')
  await expect(page.locator('section', { hasText: 'Clouds' }), 'keys go on here').toBeFocused()
  // One question was answered, yet four answers are noted: those of the passage and of its three
  // questions. Storing may end after the key press, hence the polling.
  await expect.poll(async () => (await kept(page)).noted).toBe(4)
  await leaveGame(page)
  expect(await histories(page)).toEqual(['0', '0', '0', '1'])
})

test('a text is read aloud, and the learner recorded', async ({ page }) => {
  await page.addInitScript(() => {
    // Collects the spoken texts in the title, where the test can read them, and reports the end of
    // each after 50 ms, so that the page goes on to the next.
    speechSynthesis.speak = utterance => {
      document.title += `|${utterance.text}`
      setTimeout(() => utterance.onend?.(new Event('end') as SpeechSynthesisEvent), 50)
    }
    Object.assign(navigator.mediaDevices, {
      enumerateDevices: async () => [{ kind: 'audioinput' }],
      async getUserMedia() {
        const audio = new AudioContext()
        const microphone = audio.createMediaStreamDestination()
        const tone = audio.createOscillator()
        tone.connect(microphone)
        tone.start()
        // On a busy machine it starts late, and a recording without any sound can't be played.
        await audio.resume()
        return microphone.stream
      },
    })
  })
  await page.goto(`${address}?game=18`)
  await page.getByText('Will you visit us in May?').tap()
  // Reading begins at the tapped sentence and goes on to the end of the letter.
  await expect(page).toHaveTitle(/\|Will you visit us in May\?\|Anna$/)
  await button(page, 'Record your voice').tap()
  await page.waitForTimeout(2000)
  await button(page, 'Stop recording').tap()
  await button(page, 'Play your recording').tap()
  await expect(button(page, 'Pause')).toBeVisible()
  await page.reload()
  await expect(button(page, 'Play your recording')).toBeVisible()
})

test('a slide show turns its cards alone, and waits while nobody looks', async ({ page }) => {
  // Installed before a page loads, so that the timers of the show follow the test's clock.
  await page.clock.install()
  // A swipe could lead back to this page, since it was used.
  await page.goto(address)
  await page.getByText('1/3').tap()
  await page.goto(`${address}?mode=study`)
  await button(page, 'Slide show').tap()
  const show = page.locator('app-slide-show')
  const isTurned = () =>
    show.locator('app-flip-card').evaluate(card => (card as unknown as { turned: boolean }).turned)
  // Changes only the value of document.hidden and sends no visibilitychange event. Without
  // "configurable", the second call could not define the property again.
  const hide = (isHidden: boolean) =>
    page.evaluate(
      value => Object.defineProperty(document, 'hidden', { value, configurable: true }),
      isHidden,
    )

  await expect(show.getByRole('heading')).toHaveText('Question 1/3')
  await hide(true)
  // A visible card turns within 4 seconds, so a hidden one would have turned long before this
  // minute is over.
  await page.clock.runFor(60_000)
  expect(await isTurned()).toBe(false)
  await hide(false)
  await page.clock.runFor(4_000)
  expect(await isTurned()).toBe(true)
  await page.clock.runFor(4_000)
  await expect(show.getByRole('heading')).toHaveText('Question 2/3')
  await swipe(page, 360, 30)
  await expect(show.getByRole('heading')).toHaveText('Question 3/3')
  await swipe(page, 30, 360)
  await expect(show.getByRole('heading')).toHaveText('Question 3/3')
})

test('new cards are shown before a practice that the learner wants so', async ({ page }) => {
  await page.goto(address)
  await button(page, 'Settings').tap()
  await page.getByText('Show new questions first').tap()
  await page.reload()
  const intro = page.getByText('You have 3 new questions')
  await expect(intro).toBeVisible()
  // Going back asks first, and Cancel has to leave the learner at the introduction.
  await button(page, 'Back').last().tap()
  await button(page, 'Cancel').tap()
  await expect(intro).toBeVisible()
  await button(page, 'Practice').tap()
  await expect(page.getByText('1/3')).toBeVisible()
})
