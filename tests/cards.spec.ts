/*
 * Makes, corrects, plays and deletes a learner's own cards, and looks up a word in a game. The
 * tests about cards first sign up and add a topic, which leaves the page on the form of an empty
 * card. From there they check two things above all: that a saved card is there exactly once, and
 * that an unfinished one is kept as a draft. Pictures are told apart by their natural widths.
 * Where one has to arrive late, the request for its copy is held until the test lets it go.
 */
import { expect, type Page } from '@playwright/test'
import { en } from '../shared/texts/en'
import {
  answerAll,
  button,
  choosePicture,
  field,
  heading,
  open,
  tapFirstWord,
  tapInTab,
  test,
} from './app'

const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })

async function signUp(page: Page) {
  await tab(page, en.myData).tap()
  await button(page, en.register).tap()
  // The time in the account's name keeps a repeated run from meeting a name that is already taken.
  const form = {
    [en.account]: `painter${Date.now()}`,
    [en.emailRequired]: 'ha@example.org',
    [en.password]: 'secret1',
    [en.confirmPassword]: 'secret1',
  }
  for (const [label, value] of Object.entries(form)) {
    // Without `exact`, a label would also match any longer one that contains it.
    await page.getByLabel(label, { exact: true }).fill(value)
  }
  // The first tap on this name opened the form, and this one sends it.
  await button(page, en.register).tap()
  await expect(tab(page, en.myData)).toHaveAttribute('aria-selected', 'true')
}

/** Makes a topic, and opens the form for its first card. */
async function addCardsTo(page: Page, topic: string) {
  await button(page, 'Create a new topic').tap()
  await page.getByLabel('Name of the topic').fill(topic)
  await page.keyboard.press('Enter')
  await button(page, 'Add card').last().tap()
}

/** Also agrees to the question that follows. */
async function tapDelete(page: Page) {
  await button(page, 'Delete').tap()
  // Looked for within the alert, since the button behind it has the same name.
  await page.locator('app-alert').getByRole('button', { name: 'Delete' }).tap()
}

/**
 * Position 0 is the question, 1 the answer, and the wrong answers follow from 2.
 */
async function addPicture(page: Page, position: number) {
  await page.locator('app-side-editor').nth(position).getByRole('button', { name: 'Picture' }).tap()
  await choosePicture(page)
}

/** Taps "Back" before anything can be saved. */
async function saveAndLeave(page: Page) {
  // The button is looked up beforehand, so that both clicks happen in one go within the page. Two
  // separate taps would leave time for the saving to finish in between.
  const back = await button(page, 'Back').last().elementHandle()
  await button(page, 'Save').evaluate((save, back) => {
    for (const tapped of [save, back]) (tapped as HTMLElement).click()
  }, back)
}

/** The widths of the loaded pictures. A missing picture has none. */
const widths = (page: Page) =>
  page
    .locator('app-question-row img')
    .evaluateAll(all => all.map(img => (img as HTMLImageElement).naturalWidth))

test('a card gets pictures and wrong answers, is corrected and deleted', async ({
  page,
  browser,
}) => {
  await signUp(page)
  await addCardsTo(page, 'Flags')
  await expect(field(page, 'Question')).toBeFocused()
  // On a phone on its side, the answer has to be in sight too.
  await page.setViewportSize({ width: 844, height: 390 })
  await expect(field(page, 'Answer')).toBeInViewport({ ratio: 1 })
  // On a small one with its keyboard open, each side needs the whole width.
  await page.setViewportSize({ width: 360, height: 340 })
  // Two sides next to each other would have at most 180 of the 360 pixels each.
  const { width } = (await field(page, 'Question').boundingBox())!
  expect(width).toBeGreaterThan(360 / 2)
  await page.setViewportSize({ width: 390, height: 844 })
  await addPicture(page, 0)
  await field(page, 'Answer').fill('Palau')
  await button(page, 'Add wrong answers').tap()
  await field(page, 'Wrong answer 1').fill('Japan')
  await addPicture(page, 2)
  await button(page, 'Save').tap()
  // The emptied form shows that the card was saved. Text filled in earlier could be wiped out with
  // it.
  await expect(field(page, 'Answer')).toHaveValue('')
  // Never saved: this draft has to outlast the deletion of the first card and a reload, and is
  // looked for further down.
  await field(page, 'Answer').fill('Half a card')
  await button(page, 'Back').last().tap()
  // Polled, as a picture has the width 0 until it is loaded. There is one width for two added
  // pictures, because the row doesn't show that of the wrong answer.
  await expect.poll(() => widths(page)).toEqual([600])

  // Other learners load the picture from the service.
  const path = await page
    .locator('app-question-row app-picture')
    .evaluate(picture => (picture as HTMLElement & { src: string }).src)
  // A page made by the browser itself has its own context, and so nothing of the learner's
  // session.
  const stranger = await browser.newPage()
  await expect
    .poll(async () => (await stranger.goto(new URL(path, page.url()).href))?.status())
    .toBe(200)
  await stranger.close()

  await button(page, /^Show more/).tap()
  await button(page, 'Edit').last().tap()
  await expect(field(page, 'Wrong answer 1')).toHaveValue('Japan')
  await field(page, 'Question').fill('Whose flag is it?')
  await saveAndLeave(page)
  // The list with one pattern also demands that there is just one row: a correction must not add a
  // second card.
  await expect(page.locator('app-question-row')).toHaveText([/Whose flag is it\?/])
  await page.locator('app-question-row').tap()
  // Unlike the row, the preview shows both pictures, that of the question and that of the wrong
  // answer.
  await expect(page.locator('app-question-preview img')).toHaveCount(2)
  await page.goBack()

  await button(page, /^Show more/).tap()
  await tapDelete(page)
  await expect(page.getByText("You don't have any cards yet")).toBeVisible()
  await open(page)
  await button(page, /^Flags/).tap()
  await button(page, 'Add card').last().tap()
  await expect(field(page, 'Answer')).toHaveValue('Half a card')
  await button(page, 'Back').last().tap()
  // This time "Edit" belongs to the topic, so the deletion that follows removes the topic and not
  // a card.
  await button(page, 'Edit').tap()
  await tapDelete(page)
  await expect(tab(page, 'My Data')).toBeVisible()
  await expect(page.getByText(en.emptyOwnTopics)).toBeVisible()
})

test('a card that was saved just before the app was closed is there once', async ({ page }) => {
  await signUp(page)
  await addCardsTo(page, 'Capitals')
  await field(page, 'Question').fill('Palau')
  await field(page, 'Answer').fill('Ngerulmud')
  // The message that the card is saved comes before the form is emptied on the device.
  await page.evaluate(() => Object.assign(document, { ariaNotify: () => location.reload() }))
  // The wait has to begin before the tap, since the message about the saved card now reloads the
  // page at once.
  const reloaded = page.waitForEvent('load')
  await button(page, 'Save').tap()
  await reloaded
  await tapInTab(button(page, /^See all/).last())
  await expect(page.locator('app-question-row')).toHaveText([/Palau/])
  await button(page, 'Add card').last().tap()
  // The form must not offer the saved card again as a draft, or it could be saved twice.
  await expect(field(page, 'Question')).toHaveValue('')
})

test('a topic that was deleted after its game is offered nowhere', async ({ page }) => {
  await signUp(page)
  await addCardsTo(page, 'Capitals')
  for (const [country, capital] of [['Palau', 'Ngerulmud'] as const, ['Japan', 'Tokyo'] as const]) {
    await field(page, 'Question').fill(country)
    await field(page, 'Answer').fill(capital)
    await button(page, 'Save').tap()
    // The next country may only be typed once the form was emptied, or it would be lost.
    await expect(field(page, 'Answer')).toHaveValue('')
  }
  await button(page, 'Back').last().tap()
  await button(page, 'Start').tap()
  await answerAll(page)
  await expect(button(page, 'Re-play')).toBeVisible()
  await button(page, 'Detail').tap()
  await button(page, 'Edit').tap()
  await tapDelete(page)

  // The result has to be drawn before the buttons are counted, since a count of 0 is also true of
  // an empty screen.
  await expect(heading(page, 'Practice result')).toBeVisible()
  await expect(button(page, 'Review')).toBeVisible()
  for (const name of ['Re-play', 'Detail', 'Continue'])
    await expect(button(page, name)).toHaveCount(0)
  // The topic's own screen comes next on the way back.
  await page.goBack()
  await expect(tab(page, 'My Data')).toHaveAttribute('aria-selected', 'true')
  await expect(page.getByText(en.emptyOwnTopics)).toBeVisible()
})

test.describe('outside services', () => {
  // The test server has no HTTPS, which the page's security policy requires for external pictures.
  test.use({ bypassCSP: true })

  test('a picture of the web becomes one of a card', async ({ page }) => {
    await signUp(page)
    await addCardsTo(page, 'Flags')
    await field(page, 'Question').fill('Who lives in Palau?')
    await page.locator('app-side-editor').first().getByRole('button', { name: 'Picture' }).tap()
    await button(page, 'Search with Google').tap()
    // The search begins with the first ten characters of the question: "Who lives in Palau?" gives
    // "Who lives ", with the space.
    await expect(page.getByRole('searchbox')).toHaveValue('Who lives ')
    // The second page was loaded automatically, and the missing picture was removed.
    const found = page.locator('app-picture-search .found button')
    await expect(found).toHaveCount(4)
    // Does nothing until a request is held. Then it becomes the function that lets this request go
    // on.
    let release = () => {}
    await page.route('**/web/uploadmedia*', async route => {
      await new Promise<void>(resolve => {
        release = resolve
      })
      await route.continue()
    })
    const copying = page.waitForRequest('**/web/uploadmedia*')
    await found.first().tap()
    await copying
    // The answer can be typed while the service copies the picture.
    await field(page, 'Answer').fill('Palauans')
    release()
    await button(page, 'Save').tap()
    await button(page, 'Back').last().tap()
    // The copied picture is 40 wide, while the one chosen from the device in the first test has
    // 600.
    await expect.poll(() => widths(page)).toEqual([40])
  })

  test('a picture that arrives late replaces no later one, and brings no answer back', async ({
    page,
  }) => {
    await signUp(page)
    await addCardsTo(page, 'Flags')
    // Holds one function for each stopped request, in the order in which they were made.
    const copies: (() => Promise<void>)[] = []
    await page.route('**/web/uploadmedia*', route => {
      copies.push(() => route.continue())
    })
    const sides = page.locator('app-side-editor')
    const copyPicture = async (position: number) => {
      const count = copies.length
      await sides.nth(position).getByRole('button', { name: 'Picture' }).tap()
      await button(page, 'Search with Google').tap()
      await page.getByRole('searchbox').fill('Palau')
      await page.keyboard.press('Enter')
      await page.locator('app-picture-search .found button').first().tap()
      // Waits until the request is really held, so that what the test does next surely comes
      // before the picture.
      await expect.poll(() => copies.length).toBe(count + 1)
    }

    await copyPicture(0)
    // Chosen while the copy for the same side is still held, so this later picture has to win.
    await addPicture(page, 0)
    const picture = sides.first().locator('img')
    await expect(picture).toBeVisible()
    const chosen = await picture.getAttribute('src')
    for (const [position, country] of ['Japan', 'Peru'].entries()) {
      await button(page, 'Add wrong answers').tap()
      await field(page, `Wrong answer ${position + 1}`).fill(country)
    }
    // Position 3 is the second wrong answer, Peru. When Japan at 2 is deleted, Peru moves up to 2,
    // and its picture has to follow it there.
    await copyPicture(3)
    await sides.nth(2).getByRole('button', { name: 'Delete' }).tap()
    for (const copy of copies) await copy()

    // Peru's picture has to be there first, as the checks below would mean little before a held
    // copy has arrived. A picture put at the old position would show up as a fourth side.
    await expect(sides.nth(2).locator('img')).toBeVisible()
    await expect(sides).toHaveCount(3)
    await expect(field(page, 'Wrong answer 1')).toHaveValue('Peru')
    // The copy for the question was let go first, and still must not have replaced the chosen
    // picture.
    expect(await picture.getAttribute('src')).toBe(chosen)
  })
})

test('a word of a question is told in the learner’s language', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('nativeLanguage', '21'))
  await open(page)
  // The first questions at home may be only pictures. These all have a text.
  await tapInTab(button(page, /^A bit of everything/))
  await button(page, /^Surprising answers/).tap()
  await button(page, 'Dictionnaire').tap()
  await tapFirstWord(page)
  const popup = page.getByRole('status').filter({ hasText: 'fr: ' })
  await expect(popup).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(popup).toBeHidden()
  // The counter still stands at the first question, so neither the tap on the word nor Escape has
  // answered it or left the game.
  await expect(page.getByText(/^1\/\d+$/)).toBeVisible()
})
