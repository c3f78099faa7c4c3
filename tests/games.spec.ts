/*
 * Plays games in a browser on one test page and checks what a learner sees, what screen readers
 * are told and what gets stored. The query after the address picks the game, the mode or a special
 * state, so a test loads the page and then answers through the shared helpers. Two readers look
 * behind the screen: `kept` asks the page for its stored results, and `question` copies data out
 * of the question element. Several tests also write to that element's `question` property, to get
 * content the page would not offer by itself. Taps that are both meant need `waitOutDoubleTap`
 * between them, because a quick second tap is ignored.
 */
import { expect, type Locator, type Page, test } from '@playwright/test'
import type { ChoiceQuestion } from '../shared/questions/kinds/choice'
import type { FlipQuestion } from '../shared/questions/kinds/flip'
import type { StatementQuestion } from '../shared/questions/kinds/statement'
import { answerRight, answerWrong, drag, leaveGame, swipe, waitOutDoubleTap } from './app'
import { check, expectNone, misfits, setTextSize } from './axe'

/** Only the game screens, with a learner in memory. */
const address = '/tests/pages/game.html'

/**
 * A function rather than a fixed locator, since every test has its own page. The locator is
 * resolved again at each use, so it also fits the question that comes next.
 */
const choices = (page: Page) => page.locator('app-choice-question button')

const next = (page: Page) => page.getByRole('button', { name: 'Continue' }).tap()

/** The results by card, and the number of answers that are stored but not saved as a practice yet. */
const kept = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { kept(): Promise<{ histories: string[]; noted?: number }> }).kept(),
  )

// One wrong answer among three cards makes four answers in total: the wrong one, the two other
// cards, and then the first card again.
test('a practice asks until all is right, saves, and leads on', async ({ page }) => {
  await page.addInitScript(() => {
    // Replaced before the page's own scripts run. The changed title is a trace of the call that
    // can be read from outside the page.
    navigator.storage.persist = async () => {
      document.title = 'kept'
      return true
    }
  })
  await page.goto(address)
  await answerWrong(page)
  await expect(page.getByText("Wrong answer, you'll see it again soon!")).toBeVisible()
  // The answer is noted at once, but no card has a result before the practice is saved.
  expect(await kept(page)).toEqual({ histories: [], noted: 1 })
  await next(page)
  for (let question = 0; question < 3; question++) {
    // The card that was answered wrong comes back last, so the reminder has to be absent in rounds
    // 0 and 1 and present in round 2.
    await expect(page.getByText('You did this wrong last time')).toBeVisible({
      visible: question === 2,
    })
    await answerRight(page)
    await next(page)
  }
  await expect(page.getByRole('heading', { name: 'Practice result' })).toBeVisible()
  await expect(page, 'the browser is asked to keep what there is now').toHaveTitle('kept')
  // A history has one digit per answer, oldest first: "01" is the card that was wrong and then
  // right. After saving, no noted answers remain.
  expect(await kept(page)).toEqual({ histories: ['01', '1', '1'], noted: undefined })
  await expect(page.locator('.wrong dd')).toHaveText('1')

  await page.getByRole('button', { name: /1 correct/ }).tap()
  await next(page)
  await expect(choices(page)).toHaveCount(3)
})

/** What screen readers say by themselves: what has the focus, and messages. */
async function said(page: Page) {
  // The accessibility tree comes from the DevTools protocol, so this works in Chromium only. The
  // session is detached again because this function is polled and would otherwise leave one open
  // at each call.
  const browser = await page.context().newCDPSession(page)
  const { nodes } = await browser.send('Accessibility.getFullAXTree')
  await browser.detach()
  type Node = (typeof nodes)[number]
  // The tree arrives as a flat list in which nodes name their children by id, so the walk below
  // needs this lookup.
  const byId = new Map(nodes.map(node => [node.nodeId, node]))
  // A node with a name speaks for everything inside it. Only without a name, or with an empty one,
  // are the words gathered from its children, down to the leaves.
  const words = ({ childIds = [], name }: Node): string =>
    name?.value || childIds.map(id => words(byId.get(id)!)).join(' ')
  // The root is left out because the document itself can have the focus, and its name would then
  // be mixed into the words. Otherwise a node counts if it is a polite live region or has the
  // focus.
  const isSaid = ({ properties = [], role }: Node) =>
    role?.value !== 'RootWebArea' &&
    properties.some(({ name, value }) =>
      name === 'live' ? value.value === 'polite' : name === 'focused' && value.value,
    )
  // Runs of white space become one space and the ends are trimmed, so that patterns anchored with
  // ^ and $ can match the whole of what is said.
  return nodes.filter(isSaid).map(words).join(' ').replace(/\s+/g, ' ').trim()
}

test('screen readers say the question, what was right, and the result', async ({ page }) => {
  // Polled, because focus and messages only change once the page has rendered the next state.
  const hears = (words: string | RegExp) => expect.poll(() => said(page)).toMatch(words)
  await page.goto(address)
  await hears(/^Capital of .+ Lima/)
  await answerWrong(page)
  // Anchored at both ends: the message and the focused button must be the only things said,
  // without the question being read again.
  await hears(/^Wrong answer, you'll see it again soon! Answer: \w+ minus 1 point Continue$/)
  await next(page)
  for (let question = 0; question < 3; question++) {
    await hears(/Capital of/)
    await answerRight(page)
    await hears(/(Correct answer|Well done!) \d points/)
    await next(page)
  }
  // The card that was wrong at first was answered right later, yet it does not count as right
  // here: 2 of 3.
  await hears('2 of 3 right')

  await page.goto(`${address}?game=6`)
  await hears(/\b6 tries left/)
  const { tiles } = await question(page)
  const tap = (tile: number) => page.locator('.tile > button').nth(tile).tap()
  // Tiles of one pair share a card id. Index 0 is skipped, or the first tile would be found as its
  // own partner.
  const partner = tiles.findIndex(({ cardId }, index) => index > 0 && cardId === tiles[0]!.cardId)
  await tap(0)
  await hears(/\b5 tries left/)
  // Picks a tile that surely does not match the first: tile 1, or tile 2 if tile 1 happens to be
  // the partner.
  await tap(partner === 1 ? 2 : 1)
  await hears(/\bIncorrect 4 tries left/)
  await tap(0)
  await tap(partner)
  // Each of these taps costs a try: 6, then 5 and 4 for the wrong pair, then 3 and 2 for the right
  // one.
  await hears(/\bCorrect 2 tries left/)
})

// Each row holds the query, what must be said when the question appears, and what must be said
// afterwards. Alternatives in a pattern allow for different questions being asked first.
for (const [game, asked, told] of [
  [
    'game=4',
    /^(Rivers and capitals hot|the day after Monday) /,
    /Answer: (cold|Tuesday) minus 1 point/,
  ],
  [
    'game=5',
    /^Put the words in order Your answer/,
    /Answer: (They walk|My sister has been) .+ minus/,
  ],
  ['game=15', /^Dear Tom, .+ Anna$/, /0 Correct – 3 Incorrect/],
  ['game=17', /^Capital of .+ False True$/, /Answer: \w+ minus 1 point/],
  ['mode=study', /^Capital of .+ Flip Missed Got it/, /^(Lima|Santiago|Quito)\b/],
] as const) {
  test(`screen readers say what is asked and what was right with ${game}`, async ({ page }) => {
    await page.goto(`${address}?${game}`)
    await expect.poll(() => said(page)).toMatch(asked)
    // A study card is not judged before it is turned over, so here the words after flipping are
    // checked instead of feedback.
    if (game === 'mode=study') await page.getByRole('button', { name: 'Flip' }).tap()
    else await answerWrong(page)
    await expect.poll(() => said(page)).toMatch(told)
  })
}

test('pictures to choose from say what they show, but not the word', async ({ page }) => {
  await page.goto(`${address}?game=3`)
  await page.locator('app-question').evaluate(element => {
    const shown = element as unknown as { question: { choices: object[] } }
    const { question } = shown
    const pictured = { word: 'ice cream', example: 'Ice cream melts, so eat your ice cream!' }
    const picture = { text: '', image: 'images/icon/crown.svg', pictured }
    // The picture is spread last, so its empty text and its image replace those of the choice,
    // while other fields such as whether it is right stay.
    const choices = question.choices.map(choice => ({ ...choice, ...picture }))
    shown.question = { ...Object.assign(question, { choices }) }
  })
  // Both places of the word are hidden, the capitalized "Ice cream" as well as "ice cream", since
  // reading either would give the answer away. The index counts from 0, so nth(1) is picture 2.
  await expect(choices(page).nth(1)).toHaveAccessibleName(
    'Picture 2: (Gap) melts, so eat your (Gap)!',
  )
})

test('a double tap and a held key leave alone what comes next', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 400 })
  await page.goto(address)
  await answerRight(page)
  // The second click comes when the next question may already be there. The count must stop at
  // 2/3, and no choice may be disabled, which would mean it was answered.
  await page.getByRole('button', { name: 'Continue' }).dblclick()
  await expect(page.getByText('2/3')).toBeVisible()
  await expect(page.locator('app-choice-question button:disabled')).toHaveCount(0)

  await choices(page).first().focus()
  // Pressing a key again without releasing it makes the browser report a repeat, as with a held
  // key. The first press answers and the focus goes to "Continue", which the repeats must not
  // trigger.
  for (let press = 0; press < 3; press++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await expect(page.getByRole('button', { name: 'Continue' })).toBeFocused()
  await expect(page.getByText('2/3')).toBeVisible()
})

test('a double tap on the button of a dialog does not answer the question below', async ({
  page,
}) => {
  await page.goto(address)
  // Measured before the dialog opens, because the place of the choice is needed to put the
  // dialog's button there.
  const choice = (await choices(page).first().boundingBox())!
  await page.getByRole('button', { name: 'Back' }).tap()
  const cancel = page.getByRole('button', { name: 'Cancel' })
  // Right above the first choice.
  await cancel.evaluate((button, { x, y }) => {
    // With "Cancel" exactly above the choice, both taps hit the same point of the screen: the
    // first meets the button, the second whatever is there once the dialog is gone.
    Object.assign((button as HTMLElement).style, {
      position: 'fixed',
      left: `${x}px`,
      top: `${y}px`,
    })
  }, choice)
  // Without this wait, the tap on "Back" could count as the first half of a double tap, and the
  // tap on "Cancel" would be ignored.
  await waitOutDoubleTap(page)
  const tap = () => page.touchscreen.tap(choice.x + 40, choice.y + 20)
  await tap()
  await tap()
  await waitOutDoubleTap(page)
  await expect(cancel).toHaveCount(0)
  await expect(choices(page).first()).toBeEnabled()
  // The same tap after a pause does answer. This proves that the point really lies on the choice,
  // so the check before it did not pass merely by missing.
  await tap()
  await expect(choices(page).first()).toBeDisabled()
})

test('a swipe on a question leaves the learner there, and moves only what is too wide', async ({
  page,
}) => {
  await page.goto(address)
  await choices(page).first().tap()
  // Browsers only go back to a page that was used.
  await page.goto(`${address}?game=3`)
  const markup = page.locator('app-question app-markup').first()
  const wide = `<table><tr>${'<td>number</td>'.repeat(12)}</tr></table>`
  // Three cases: no table, a table that fits, and one of twelve cells that is wider than the
  // screen. Only the last may move sideways.
  for (const text of ['Capital of Peru', '<table><tr><td>Peru</td></tr></table>', wide]) {
    await markup.evaluate((element, text) => Object.assign(element, { text }), text)
    const { height, y } = (await markup.boundingBox())!
    // Without a table there is nothing to scroll, which counts as 0, the same as a table at its
    // start.
    const moved = () =>
      markup.evaluate(({ shadowRoot }) => shadowRoot!.querySelector('table')?.scrollLeft ?? 0)
    await swipe(page, 330, 60, y + height / 2)
    await expect.poll(async () => (await moved()) > 0).toBe(text === wide)
    // The first swipe brings a wide table back to its start. The second then finds nothing left to
    // scroll, which is when a browser could take the gesture as going back.
    for (let time = 0; time < 2; time++) await swipe(page, 40, 350, y + height / 2)
    await expect.poll(moved).toBe(0)
  }
  // Going back would have led to the address without a game, so the query shows that the learner
  // is still on the question.
  await expect(page).toHaveURL(/game=3/)
})

test('what is bookmarked or ignored in the review counts at once', async ({ page }) => {
  await page.goto(address)
  for (let question = 0; question < 3; question++) {
    await answerRight(page)
    await next(page)
  }
  await page.getByRole('button', { name: 'Review', exact: true }).tap()
  const review = page.locator('app-question-preview')
  await review.getByRole('button', { name: 'Bookmark', exact: true }).tap()
  await review.getByRole('button', { name: 'Next', exact: true }).tap()
  await review.getByRole('button', { name: 'Ignore' }).tap()
  await page.getByRole('button', { name: 'Ok', exact: true }).tap()
  await expect(review.getByRole('button', { name: 'Ignore' })).toHaveCount(0)
  await review.getByRole('button', { name: 'Back' }).tap()
  // Read on the result screen without loading the page again, so the bookmark set in the review
  // must already be counted.
  await expect(page.getByRole('button', { name: 'Bookmarks: 1 question' })).toBeVisible()
  await page.getByRole('button', { name: 'Re-play' }).tap()
  // Three questions were played and one was ignored, so the new round has two.
  await expect(page.getByText('1/2')).toBeVisible()
})

test('a note that was just written is seen, even where there is little room', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 560 })
  await page.goto(address)
  await answerWrong(page)
  await page.getByRole('button', { name: 'Note' }).tap()
  await page.getByRole('textbox').fill('Think of beans')
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(page.getByText('Think of beans')).toBeInViewport({ ratio: 1 })
})

test('leaving in the middle saves what was answered, and is no perfect game', async ({ page }) => {
  await page.goto(address)
  await answerRight(page)
  await next(page)
  await answerRight(page)
  await leaveGame(page)
  // Two histories for three cards: the question that was not reached leaves no trace.
  expect((await kept(page)).histories).toEqual(['1', '1'])
  await expect(page.getByRole('heading', { name: '2 of 2 right' })).toBeVisible()
  // Both given answers were right, but one question was still open, so a full score alone must not
  // be celebrated.
  await expect(page.locator('app-result .perfect')).toHaveCount(0)
})

test('a reminder that leads away from a game saves what was answered', async ({ page }) => {
  await page.goto(address)
  await answerRight(page)
  await page.evaluate(() => (window as unknown as { openCalendar(): void }).openCalendar())
  // Leaving this way is not followed by a visible step to wait for, so the stored results are
  // polled until the save is through.
  await expect.poll(async () => (await kept(page)).histories).toEqual(['1'])
  await expect(page.getByText('You practiced 1 question today')).toBeVisible()
})

test('a failed save says so and loses nothing', async ({ page }) => {
  await page.goto(`${address}?full`)
  await answerRight(page)
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('button', { name: 'Ok', exact: true }).tap()
  await expect(page.getByRole('button', { name: 'Try Again' })).toBeVisible()
  // The answer must still be noted after the failure, or trying again would have nothing to save.
  expect((await kept(page)).noted).toBe(1)
})

test('studying changes no box', async ({ page }) => {
  // Has to come before the page is loaded, so that the timers of the page use the clock that is
  // controlled here.
  await page.clock.install()
  await page.goto(`${address}?mode=study`)
  const card = page.locator('app-flip-question')
  await expect(card.getByText('Capital of', { exact: false })).toBeVisible()
  // On a busy machine, the next card would otherwise have waited long enough.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.getByRole('button', { name: 'Missed' }).tap()
  await page.clock.runFor(600)
  await expect(page.getByText('2/3')).toBeVisible()
  // A new card does not take an answer at once. After 600 ms it is shown, but its buttons are
  // still disabled, so a second tap cannot judge an unread card.
  await expect(page.getByRole('button', { name: 'Missed' })).toBeDisabled()
  // Three more answers for two remaining cards: the missed one is shown again. It still counts as
  // missed at the end, hence 2 of 3.
  for (let card = 0; card < 3; card++) {
    await page.clock.runFor(600)
    await page.getByRole('button', { name: 'Got it' }).tap()
    await page.clock.runFor(600)
  }
  await expect(page.getByText('Study finished')).toBeVisible()
  await expect(page.getByText('You knew 2 of 3')).toBeVisible()
  expect((await kept(page)).histories).toEqual([])
})

test('a study goes on while cards are left, and then leads to their practice', async ({ page }) => {
  await page.goto(`${address}?mode=study&count=2`)
  // Two rounds of two cards each. The main button offers to continue while cards are left and
  // offers the practice after the second round.
  for (const main of ['Continue', 'Practice']) {
    for (const card of ['1/2', '2/2']) {
      await expect(page.getByText(card)).toBeVisible()
      await answerRight(page)
    }
    const button = page.locator('app-study-end .main')
    await expect(button).toHaveText(main)
    // The last card was answered just before, so a tap right now could be ignored as part of a
    // double tap.
    await waitOutDoubleTap(page)
    await button.tap()
  }
  await expect(choices(page)).not.toHaveCount(0)
})

/** The current question, as data. */
const question = (page: Page) =>
  page.locator('app-question').evaluate(element => {
    const { question } = element as unknown as {
      question: {
        tiles: { cardId: string; side: { text: string } }[]
        words: string[]
        sentences: string[]
      }
    }
    // Only plain data can leave the browser, so the result is a copy, and changing it does not
    // change the game. Fields that a kind of question does not have are undefined here, whatever
    // the type says.
    return { tiles: question.tiles, words: question.words, sentences: question.sentences }
  })

test('true or false is judged by what the statement says', async ({ page }) => {
  await page.goto(`${address}?game=17`)
  await answerWrong(page)
  await expect(page.getByText("Wrong answer, you'll see it again soon!")).toBeVisible()
  await next(page)
  await answerRight(page)
  await expect(page.getByText('+3')).toBeVisible()
})

test('a statement shows the picture of its answer above the words', async ({ page }) => {
  await page.goto(`${address}?game=17`)
  await page.locator('app-statement-question').evaluate(element => {
    const view = element as unknown as { question: StatementQuestion }
    const image = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg'/%3E"
    // Only the shown side gets the image, and its words are kept by the copy, so both must find
    // room together.
    view.question = { ...view.question, shown: { ...view.question.shown, image } }
  })
  await expect(page.locator('.shown img')).toBeVisible()
  await expect(page.locator('.shown').getByText(/\w/)).toBeVisible()
})

test('pairs are found in time, and each card of them is recorded', async ({ page }) => {
  await page.goto(`${address}?game=6`)
  const tiles = page.locator('.tile > button')
  await expect(page.getByText('6 tries left')).toBeVisible()
  await tiles.first().tap()
  await expect(page.getByText('5 tries left')).toBeVisible()
  // Tapping the tile that is already open costs nothing: the count goes from 6 to 5 and then stays
  // at 5.
  await tiles.first().tap()
  await expect(page.getByText('5 tries left')).toBeVisible()
  await answerRight(page)
  // One board of pairs yields an answer for each of its two cards, not one for the whole question.
  expect((await kept(page)).noted).toBe(2)
  await leaveGame(page)
  expect((await kept(page)).histories).toEqual(['1', '1'])
})

test('words to be heard are read only where they are found, or if there is no voice', async ({
  page,
}) => {
  await page.addInitScript(() => {
    const speechSynthesis = {
      getVoices: () => [],
      cancel() {},
      speak({ onerror, onend, text }: SpeechSynthesisUtterance) {
        // Texts that start with "Capital" are spoken to their end, and others fail as if there
        // were no voice for them. That gives both outcomes on one board.
        const end = text.startsWith('Capital') ? onend : onerror
        // The callback runs after `speak` has returned, as in a browser. The handlers are read
        // when `speak` is called, so they have to be set by then.
        setTimeout(() => end?.call(this as never, new Event('end') as never))
      },
    }
    // Defined anew because the browser's own property is read-only and a plain assignment would
    // not replace it.
    Object.defineProperty(window, 'speechSynthesis', { value: speechSynthesis })
  })
  await page.goto(`${address}?game=6`)
  await page.locator('app-question').evaluate(element => {
    const shown = element as unknown as {
      question: { tiles: { side: { text: string; isHeard?: boolean } }[] }
    }
    const { question } = shown
    for (const { side } of question.tiles) side.isHeard = true
    shown.question = { ...question }
  })
  const { tiles } = await question(page)
  const shown = page.locator('.tile > button')
  const isAsked = ({ side }: { side: { text: string } }) => side.text.startsWith('Capital')
  const first = tiles.findIndex(isAsked)
  // The other tile of the same card, which is the answer and so the one whose speech fails.
  const partner = tiles.findIndex(
    ({ cardId }, at) => at !== first && cardId === tiles[first]!.cardId,
  )
  await shown.nth(first).tap()
  await expect(shown.nth(first)).toHaveAttribute('aria-pressed', 'true')
  await expect(shown.nth(first)).toContainText('Sound')
  await shown.nth(partner).tap()
  // Once the pair is found, the tile that only said "Sound" shows its words.
  await expect(shown.nth(first)).toContainText(tiles[first]!.side.text)
  await expect(shown.filter({ hasText: 'Sound' }), 'the answer has no voice').toHaveCount(0)
})

test('words are tapped and dragged into a sentence', async ({ page }) => {
  await page.goto(`${address}?game=5`)
  const { words, sentences } = await question(page)
  const line = page.getByRole('group', { name: 'Your answer' })
  const wanted = sentences[0]!.split(' ')
  // The name must match exactly, or a short word would also find longer ones that contain it.
  const word = (text: string) =>
    page.locator('.pool').getByRole('button', { name: text, exact: true })

  // The second word is placed first on purpose. The first is then dropped near the left end of the
  // line and has to land before it, not behind.
  await word(wanted[1]!).tap()
  await expect(line).toHaveText(wanted[1]!)
  await word(wanted[0]!).dragTo(line, { targetPosition: { x: 20, y: 30 } })
  await expect(line.getByRole('button')).toHaveText(wanted.slice(0, 2))
  for (const text of wanted.slice(2)) await word(text).tap()
  await expect(page.getByText('+3')).toBeVisible()
  // As many words as the sentence has, so none in the pool is left over.
  expect(words).toHaveLength(wanted.length)
})

test('a topic without questions is shown, with a way back', async ({ page }) => {
  await page.goto(`${address}?empty`)
  await expect(page.getByRole('main').getByText('No data')).toBeVisible()
  await expect(page.locator('app-empty').getByRole('button', { name: 'Back' })).toBeVisible()
})

test('on a small screen, the question stays visible with both answers', async ({ page }) => {
  await page.goto(`${address}?game=3`)
  await page.locator('app-question').evaluate(element => {
    const shown = element as unknown as { question: { choices: { right: boolean }[] } }
    const { question } = shown
    const wrong = question.choices.filter(({ right }) => !right)
    // The wrong choices are doubled to fill the screen and the right one goes last. A tap on the
    // first is therefore wrong, and the two answers that matter lie as far apart as possible.
    const right = question.choices.filter(({ right }) => right)
    // The game judges this object, and another one makes the element render again.
    shown.question = { ...Object.assign(question, { choices: [...wrong, ...wrong, ...right] }) }
  })
  // The question is fitted into the new size.
  await page.setViewportSize({ width: 320, height: 568 })
  await choices(page).first().tap()
  await expect(page.getByText("Wrong answer, you'll see it again soon!")).toBeVisible()
  for (const part of [page.getByText(/^Capital of/), choices(page).first(), choices(page).last()]) {
    await expect(part).toBeInViewport({ ratio: 1 })
  }
})

test('with large text on a small phone, what the learner did can be read', async ({ page }) => {
  await setTextSize(page, 32)
  // Both ways of holding a phone: one leaves little height, the other little width.
  for (const [width, height] of [
    [844, 390],
    [320, 568],
  ] as const) {
    await page.setViewportSize({ width, height })
    await page.goto(`${address}?game=5`)
    const { sentences } = await question(page)
    await answerRight(page)
    const sentence = page.getByText(sentences[0]!)
    await expect(sentence).toBeVisible()
    await expect(sentence).toBeInViewport({ ratio: 1 })
  }

  await page.goto(`${address}?game=19`)
  await page.locator('app-question').evaluate(element => {
    const shown = element as unknown as { question: { front: object } }
    const task = { text: 'Continue this story.', image: 'images/icon/crown.svg' }
    shown.question = { ...shown.question, front: { ...shown.question.front, ...task } }
  })
  const sheet = page.getByRole('textbox', { name: 'Write' })
  await sheet.fill('Dear Aunt May, greetings from Cornwall!')
  const { height, y } = (await sheet.boundingBox())!
  const count = await page.getByText('6 Words').boundingBox()
  // The count has to start at or below the lower edge of the sheet, so that it never covers what
  // is being written.
  expect(count!.y).toBeGreaterThanOrEqual(y + height)
  await expectNone(() => misfits(page), 'a task with a picture')

  await page.goto(`${address}?mode=study`)
  for (let card = 1; card <= 3; card++) {
    await expect(page.getByText(`${card}/3`)).toBeVisible()
    await answerRight(page)
  }
  const known = page.getByRole('heading', { name: 'You knew 3 of 3' })
  await expect(known).toBeInViewport({ ratio: 1 })
})

for (const mode of ['practice', 'study']) {
  test(`on a low laptop, ${mode} with large buttons needs no scrolling`, async ({ page }) => {
    await page.setViewportSize({ width: 1024, height: 600 })
    await page.goto(`${address}?game=17&mode=${mode}`)
    const buttons = page.locator('app-question .buttons button')
    await expect(buttons).toHaveCount(2)
    if (mode === 'practice') {
      // The feedback takes up height as well, so a practice is measured after an answer, which is
      // the tighter case.
      await answerWrong(page)
      await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
    }
    const main = page.getByRole('main')
    // What the content needs beyond the visible height; 0 means that there is nothing to scroll
    // to.
    const hidden = await main.evaluate(main => main.scrollHeight - main.clientHeight)
    expect(hidden).toBe(0)
    await expect(buttons.first()).toBeInViewport({ ratio: 1 })
  })
}

test('on a low laptop, the button below the questions hides no answer that has the focus', async ({
  page,
}) => {
  await page.setViewportSize({ width: 1024, height: 600 })
  await page.goto(`${address}?game=15`)
  const last = page.locator('.choices button').last()
  await page.getByRole('textbox').focus()
  for (let choice = 1; choice <= 6; choice++) await page.keyboard.press('Tab')
  await expect(last).toBeFocused()
  const submit = await page.getByRole('button', { name: 'Submit' }).boundingBox()
  const bottomOf = async () => {
    const { y, height } = (await last.boundingBox())!
    return y + height
  }
  // The answer's lower edge may touch the top of the button but not go below it. It is polled
  // because moving the focus may scroll the list.
  await expect.poll(bottomOf).toBeLessThanOrEqual(submit!.y)
})

/** Where everything is that was asked, chosen or put together. */
const places = (page: Page) =>
  page
    .locator('app-question')
    .locator('.front, .part, .sheet, .places, .choices button, .tiles button:not(.tile)')
    .evaluateAll(parts =>
      parts.map(part => {
        const { x, y, width, height } = part.getBoundingClientRect()
        // One string per part, such as "16 120 358 64" for left, top, width and height. Rounding
        // keeps fractions of a pixel from counting as movement.
        return [x, y, width, height].map(Math.round).join(' ')
      }),
    )

for (const [width, height] of [
  [390, 844],
  [320, 568],
  [820, 1180],
  [1280, 800],
] as const) {
  // Four screen sizes and five games make twenty tests, each with a wrong and then a right answer.
  for (const game of [3, 4, 5, 6, 17]) {
    test(`nothing moves when an answer is given on ${width} px in game ${game}`, async ({
      page,
    }) => {
      await page.setViewportSize({ width, height })
      await page.goto(`${address}?game=${game}`)
      for (const answer of [answerWrong, answerRight]) {
        await expect(page.locator('app-question')).toBeVisible()
        const before = await places(page)
        // An empty list would be contained in any other, so without this check the comparison
        // below could pass without comparing anything.
        expect(before.length).toBeGreaterThan(0)
        await answer(page)
        await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
        // New parts may appear with the feedback, but each place from before must still be taken
        // by something of the same size.
        expect(await places(page)).toEqual(expect.arrayContaining(before))
        await next(page)
      }
    })
  }
}

test('nothing moves when the words are put into an order that needs more lines', async ({
  page,
}) => {
  await page.goto(`${address}?game=5`)
  await page.locator('app-question').evaluate(element => {
    const shown = element as unknown as { question: { words: string[]; sentences: string[] } }
    const { question } = shown
    // The same six words as in the sentence, in another order. They must match, since the sentence
    // is put together from this list.
    const words = 'They walk school morning every to'.split(' ')
    const sentences = ['They walk to school every morning']
    // The game judges this object, and another one makes the element render again.
    shown.question = { ...Object.assign(question, { words, sentences }) }
  })
  // The question is fitted into the new size.
  await page.setViewportSize({ width: 320, height: 568 })
  await waitOutDoubleTap(page)
  const before = await places(page)
  await answerWrong(page)
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
  // Stricter than in the tests above: the list must be the same as before, in number and order
  // too.
  expect(await places(page)).toEqual(before)
})

test('a finger drags a word to the line, but scrolls where the words are below the screen', async ({
  page,
}) => {
  const words = page.locator('app-order-question .pool button')
  const placed = page.locator('app-order-question .line button')
  const scrolled = () => page.locator('main').evaluate(main => main.scrollTop)
  // The same gesture serves both halves of the test: 200 pixels up from the first word. Whether it
  // drags the word or scrolls depends only on the room on the screen.
  const moveUp = async () => {
    const { x, y } = (await words.first().boundingBox())!
    const from = { x: x + 20, y: y + 20 }
    await drag(page, [from, { ...from, y: y - 200 }])
  }
  await page.goto(`${address}?game=5`)
  await moveUp()
  await expect(placed).toHaveCount(1)
  // A tap on a placed word sends it back to the pool, so the second half starts with an empty line
  // again.
  await placed.tap()
  await expect(placed).toHaveCount(0)

  await page.setViewportSize({ width: 320, height: 260 })
  await waitOutDoubleTap(page)
  await words.first().scrollIntoViewIfNeeded()
  // Goes back a little, so that there are pixels left to scroll when the finger moves up. At the
  // very end of the page, the check below could not succeed.
  await page.locator('main').evaluate(main => main.scrollBy(0, -20))
  const before = await scrolled()
  await moveUp()
  expect(await scrolled()).toBeGreaterThan(before)
  await expect(placed).toHaveCount(0)
})

test('the feedback is raised and lowered with a swipe or its button', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 568 })
  await page.goto(`${address}?game=3`)
  await page.locator('app-question').evaluate(element => {
    const { question } = element as unknown as { question: { choices: { hint: string }[] } }
    // Each hint gets 1200 characters, more than the raised panel can show at once. The question is
    // changed in place, before the answer that brings up the explanation.
    for (const choice of question.choices) choice.hint = 'A long explanation. '.repeat(60)
  })
  await answerWrong(page)
  const panel = page.locator('app-answer-panel')
  const explanation = panel.getByRole('group', { name: 'Explanation' })
  const moveBy = async (distance: number) => {
    const { x, y } = (await panel.locator('.head > app-icon').boundingBox())!
    const from = { x: x + 12, y: y + 12 }
    await drag(page, [from, { ...from, y: from.y + distance }])
  }
  await moveBy(-60)
  // Raised, the explanation takes half of the 568 pixel high screen, 284, however long its text
  // is.
  await expect.poll(async () => (await explanation.boundingBox())?.height).toBe(568 / 2)
  await moveBy(60)
  await expect(explanation).toBeHidden()
  await expect(panel.getByRole('button', { name: 'Continue' })).toBeVisible()
  // The rest is done with keys, so that those who cannot swipe reach the same two states.
  await panel.getByRole('button', { name: 'Show more' }).press('Enter')
  await expect(explanation).toBeVisible()
  await panel.getByRole('button', { name: 'Hide' }).press('Enter')
  await expect(explanation).toBeHidden()
})

test('the card takes its height back when the keyboard goes after an answer', async ({ page }) => {
  await page.goto(`${address}?game=4`)
  const card = page.locator('app-question .front')
  const heightOfCard = async () => (await card.boundingBox())!.height
  await expect(card).toBeVisible()
  const before = await heightOfCard()
  // The lower window plays the part of the open keyboard, which takes its height from the page.
  await page.setViewportSize({ width: 390, height: 500 })
  await expect.poll(heightOfCard).toBeLessThan(before)
  await answerWrong(page)
  await page.setViewportSize({ width: 390, height: 844 })
  // Equal only because 390 by 844 is also the size at which the first height was taken. If the
  // default window changes, this size has to change with it.
  await expect.poll(heightOfCard).toBe(before)
})

for (const game of [3, 4, 5, 6, 15, 17, 18, 19]) {
  test(`everything can be read on dark cards of the learner in game ${game}`, async ({ page }) => {
    const rules = { runOnly: ['color-contrast'] }
    await page.goto(`${address}?dark&game=${game}`)
    await expect(page.locator('app-question').first()).toBeVisible()
    await check(page, 'asked', rules)
    // Games 18 and 19 are checked only as asked; those up to 17 are also answered and checked
    // again with their feedback.
    if (game > 17) return
    await answerWrong(page)
    await check(page, 'answered', rules)
  })
}

test('while the dictionary is on, keys give answers, but no tap beside the words does', async ({
  page,
}) => {
  await page.goto(`${address}?game=3&language=24`)
  // A point inside the first choice but away from its words, so that it is a tap on the button and
  // not on a word to look up.
  const tapBeside = () =>
    choices(page)
      .first()
      .tap({ position: { x: 300, y: 8 } })
  await page.getByRole('button', { name: 'Dictionary' }).tap()
  await tapBeside()
  await page.getByRole('button', { name: 'Dictionary' }).tap()
  await expect(choices(page).first()).toBeEnabled()
  // With the dictionary off again, the very same tap gives an answer, which shows that the point
  // was on the button before as well.
  await tapBeside()
  await expect(choices(page).first()).toBeDisabled()

  await next(page)
  await expect(choices(page).first()).toBeEnabled()
  await page.getByRole('button', { name: 'Dictionary' }).tap()
  await choices(page).first().press('Enter')
  await expect(choices(page).first()).toBeDisabled()
})

test('the dictionary opens and closes in each kind of question', async ({ page }) => {
  for (const game of [
    'mode=study',
    ...[3, 4, 5, 6, 15, 16, 17, 18, 19].map(type => `game=${type}`),
  ]) {
    await page.goto(`${address}?language=24&${game}`)
    const dictionary = page.getByRole('button', { name: 'Dictionary' })
    await dictionary.tap()
    const words = page.locator('app-word-list')
    // The words only need to exist, since the list may be scrolled or covered. The game is passed
    // as the message, so that a failure names the kind of question.
    await expect(words.getByRole('option').first(), game).toBeAttached()
    // Both taps hit the same button, so without a pause the second could be ignored and the
    // dictionary would stay open.
    await waitOutDoubleTap(page)
    await dictionary.tap()
    await expect(words, game).toHaveCount(0)
  }
})

test('"Flip" stays in the middle of a study card when the hint appears beside it', async ({
  page,
}) => {
  await page.goto(`${address}?mode=study`)
  const card = page.locator('app-flip-card')
  await card.evaluate(element => {
    const shown = element as unknown as { question: FlipQuestion }
    const { question } = shown
    // Only the back gets a hint, so the button for it appears and disappears with each turn of the
    // card.
    shown.question = { ...question, back: { ...question.back, hint: 'By the sea' } }
  })
  const flip = page.getByRole('button', { name: 'Flip' })
  const middleOf = async (element: Locator) => {
    const { x, width } = (await element.boundingBox())!
    return x + width / 2
  }
  for (const [width, height] of [
    [390, 844],
    [844, 390],
  ] as const) {
    await page.setViewportSize({ width, height })
    // Two flips per size: the front has no hint and the back has one. After the second flip the
    // front is up again, ready for the next size.
    for (const hints of [0, 1]) {
      await expect(page.getByRole('button', { name: 'Hint' })).toHaveCount(hints)
      // Within 5 pixels, since a card that still turns is seen at an angle.
      expect(await middleOf(flip)).toBeCloseTo(await middleOf(card), -1)
      await flip.tap()
    }
  }
})

test('while the dictionary is on, a card only turns over with its button', async ({ page }) => {
  await page.goto(`${address}?mode=study&language=24`)
  const front = page.getByText(/^Capital of/)
  await page.getByRole('button', { name: 'Dictionary' }).tap()
  // Near the corner, where there is only the card and neither a word nor a button.
  await page.locator('app-flip-card').tap({ position: { x: 20, y: 20 } })
  await expect(front).toBeVisible()
  await page.getByRole('button', { name: 'Flip' }).tap()
  await expect(front).toBeHidden()
})

test('the dictionary names a word to screen readers only once it can be seen', async ({ page }) => {
  await page.goto(`${address}?mode=study&language=24`)
  await page.getByRole('button', { name: 'Dictionary' }).tap()
  const words = page.locator('app-word-list').getByRole('option')
  // The three words of the front, such as "Capital of Peru". The back is one word and must not be
  // listed before the card is turned, or it would give the answer away.
  await expect(words).toHaveCount(3)
  await expect(words.first()).toHaveAccessibleName('Capital')
  await page.getByRole('button', { name: 'Flip' }).tap()
  await expect(words).toHaveCount(1)
  await expect(words).toHaveAccessibleName(/Lima|Santiago|Quito/)
})

test('formulas on tiles are as large as words, however long their source is', async ({ page }) => {
  await page.goto(`${address}?game=6&formulas`)
  const formulas = page.locator('app-matching-question mjx-container')
  await expect(formulas).toHaveCount(2)
  const sizes = await formulas.evaluateAll(all =>
    all.map(each => Number.parseFloat(getComputedStyle(each).fontSize)),
  )
  // The smallest one decides, so a single formula shrunk because of its long source is enough to
  // fail.
  expect(Math.min(...sizes)).toBeGreaterThan(16)
})

test('with large text, questions, answers and tiles keep their words whole', async ({ page }) => {
  await setTextSize(page, 32)
  await page.setViewportSize({ width: 320, height: 568 })
  await page.goto(`${address}?game=3`)
  await page.locator('app-choice-question').evaluate(element => {
    const asked = element as unknown as { question: ChoiceQuestion }
    const { question } = asked
    const choices = question.choices.map(choice => ({ ...choice, text: 'Liechtenstein' }))
    asked.question = { ...question, choices }
  })
  await expect(choices(page).first()).toHaveText('Liechtenstein')
  await expectNone(() => misfits(page), 'answers')
  const text = 'What are responsibilities?'
  for (const game of [4, 17, 18, 19]) {
    await page.goto(`${address}?game=${game}`)
    // The text is handed over as an argument because the function runs in the browser, where
    // variables of the test do not exist.
    await page.locator('app-question').evaluate((element, text) => {
      const asked = element as unknown as { question: ChoiceQuestion }
      const { question } = asked
      // Only the front is replaced, which these kinds of question share, so the type of a choice
      // question serves for them too.
      asked.question = { ...question, front: { ...question.front, text } }
    }, text)
    await expect(page.getByText(text).first()).toBeVisible()
    await expectNone(() => misfits(page), `question of game ${game}`)
  }
  await page.setViewportSize({ width: 844, height: 390 })
  await page.goto(`${address}?game=6`)
  await expect(page.locator('app-matching-question .tile').first()).toBeVisible()
  await expectNone(() => misfits(page), 'tiles')
})
