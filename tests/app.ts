import { test as base, expect, type Locator, type Page } from '@playwright/test'
import { startServer } from '../server/http/server'
import type { Question } from '../shared/questions/kinds/kinds'
import { doubleTapMs } from '../src/widgets/controls/double-tap'
import { startOthers } from './outside'

let address = ''

/** Tests with the built app and its service. Each test starts on the app's first screen. */
export const test = base.extend<object, { appFolder: string | undefined; service: undefined }>({
  /** The folder with the build of another edition. */
  appFolder: [process.env.APP_FOLDER, { option: true, scope: 'worker' }],
  service: [
    async ({ appFolder }, use) => {
      const others = await startOthers()
      const server = await startServer({
        port: 0,
        lookups: others.lookups,
        database: ':memory:',
        appFolder,
      })
      address = server.address
      await use(undefined)
      await server.close()
      others.close()
    },
    { scope: 'worker', auto: true },
  ],
  async page({ page }, use) {
    await open(page)
    await use(page)
  },
})

export const serviceAddress = () => address

/** Opens the app, or reloads it with its stored data. */
export async function open(page: Page, at = address) {
  await page.goto(at)
  await awaitStart(page)
}

const awaitStart = (page: Page) =>
  expect(page.locator('#cover, #stage > [aria-busy]')).toHaveCount(0)

/** Taps a button after which the app reloads itself, and waits for that. */
export async function tapToReload(page: Page, target: Locator) {
  const loaded = page.waitForEvent('load')
  await target.tap()
  await loaded
  await awaitStart(page)
}

/** Makes the app believe that it was built then. */
export const setBuildTime = (page: Page, time: string) =>
  page
    .locator('meta[name=build-time]')
    .evaluate((meta, time) => meta.setAttribute('content', time), time)

/** A button that the learner can reach. The pages of the other tabs are inert, but Playwright finds them too. */
export const button = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .and(page.locator(':not([inert] *)'))

/**
 * Waits until the next tap can't be the second of a double tap, which the app ignores if something new
 * has appeared at that spot. The page's clock counts, since a test may have replaced it.
 */
export const waitOutDoubleTap = (page: Page) =>
  page.evaluate(ms => new Promise(resolve => setTimeout(resolve, ms)), doubleTapMs)

/**
 * Taps something on the page of a tab, once it stands still. A plain `tap` is tried again while its
 * target moves, and then scrolls it to an edge of the screen, which turns the page to another tab.
 */
export async function tapInTab(target: Locator) {
  await target.scrollIntoViewIfNeeded()
  await target.tap()
}

const svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"><rect width="900" height="600" fill="teal"/><circle cx="450" cy="300" r="200" fill="gold"/></svg>'

/** Chooses a wide picture, where the app asks for one. */
export async function choosePicture(page: Page) {
  const chooser = page.waitForEvent('filechooser')
  await button(page, 'Album').tap()
  const file = { name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(svg) }
  await (await chooser).setFiles(file)
}

/** Where a text is entered. Its label may also be that of the buttons beside it. */
export const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

/** Waits until the service worker has stored the whole app. */
export async function keepApp(page: Page) {
  await page.evaluate(() => navigator.serviceWorker.ready)
  const hasFormulas = () =>
    page.evaluate(
      async () => (await caches.match('/mathjax/ui/safe.js', { ignoreSearch: true })) !== undefined,
    )
  await expect.poll(hasFormulas, { message: 'formulas are kept last', timeout: 20_000 }).toBe(true)
}

export async function goOffline(page: Page) {
  await keepApp(page)
  await page.context().setOffline(true)
}

/**
 * Waits for a message that is shown only for a moment. A busy machine may be too late to ask for it, so the page itself
 * looks at each frame. Call this before the action that leads to the message.
 */
export const toast = (page: Page, message: string) =>
  page.waitForFunction(message => {
    // In older browsers, a dialog may contain it.
    const panels = [...document.body.children].flatMap(({ shadowRoot }) => shadowRoot ?? [])
    return [document, ...panels].some(root =>
      root.querySelector('app-toasts')?.shadowRoot?.textContent?.includes(message),
    )
  }, message)

/** The screen's heading. A list on it may have the same one. */
export const heading = (page: Page, name: string) =>
  page.getByRole('heading', { name, exact: true }).first()

type QuestionOf<K extends Question['kind']> = Extract<Question, { kind: K }>

/** Answers the current question, of any kind. */
export const answerRight = (page: Page) => answer(page, true)
export const answerWrong = (page: Page) => answer(page, false)

/** Depending on the question, an answer lies at the same spot as "Continue" before and after it. */
async function answer(page: Page, right: boolean) {
  await waitOutDoubleTap(page)
  for (const button of await buttonsThatAre(page, right)) await button.tap()
  await waitOutDoubleTap(page)
}

/** Starts a game in which each question has only one card. */
export async function beginSingles(page: Page) {
  const all = button(page, /^See all/).first()
  await expect(all).toBeVisible()
  // Until the big button is known, the list below it may move.
  await expect(page.locator('app-next-step .waiting')).toHaveCount(0)
  await tapInTab(all)
  await button(page, 'Start').tap()
}

/** Taps a button of the feedback. Below a large question, it shows only the result until it is raised. */
export async function tapInFeedback(page: Page, name: string) {
  const wanted = button(page, name)
  const raise = button(page, 'Show more')
  await expect(wanted.or(raise).first()).toBeVisible()
  if (!(await wanted.isVisible())) await raise.tap()
  await wanted.tap()
}

/** Answers all questions right until the game ends. Returns their number. */
export async function answerAll(page: Page, wanted?: number) {
  const first = page.getByText(wanted ? `1/${wanted}` : /^1\/\d+$/, { exact: true })
  const count = Number((await first.innerText()).split('/')[1])
  for (let question = 1; question <= count; question++) {
    await expect(page.getByText(`${question}/${count}`, { exact: true })).toBeVisible()
    await answerRight(page)
    await button(page, 'Continue').tap()
  }
  await expect(heading(page, 'Practice result')).toBeVisible()
  return count
}

/** The elements to tap for a right or wrong answer. */
async function buttonsThatAre(page: Page, right: boolean) {
  const element = page.locator('app-question').first()
  const question = await element.evaluate(
    element => (element as unknown as { question: Question }).question,
  )
  return buttonsOf(question, element, right)
}

const buttonsOf = <K extends Question['kind']>(
  question: QuestionOf<K> & { kind: K },
  element: Locator,
  right: boolean,
): Buttons => answering[question.kind](question, element, right)

type Buttons = readonly Locator[] | Promise<readonly Locator[]>

const inside = (element: Locator, name: string) =>
  element.getByRole('button', { name, exact: true })

/** How each kind of question is answered. Fills in text fields, and returns the elements to tap. */
const answering: {
  [K in Question['kind']]: (question: QuestionOf<K>, element: Locator, right: boolean) => Buttons
} = {
  choice({ choices }, element, right) {
    const buttons = element.locator('.choices button')
    return picksOf(choices, right).map(position => buttons.nth(position))
  },

  flip: (_, element, right) => [inside(element, right ? 'Got it' : 'Missed')],

  matching({ tiles }, element, right) {
    const buttons = element.locator('.tiles > .tile > button')
    return tapsOn(tiles, right).map(position => buttons.nth(position))
  },

  order({ sentences, words }, element, right) {
    const order = positionsOf(sentences[0].split(' '), words)
    const buttons = element.locator('.pool button')
    return (right ? order : order.toReversed()).map(position => buttons.nth(position))
  },

  async passage({ parts }, element, right) {
    const buttons = await Promise.all(
      parts.map((part, index) =>
        buttonsOf(part, element.locator('app-question').nth(index), right),
      ),
    )
    // Typed answers are submitted together with all others.
    const isTyped = parts.some(({ kind }) => kind === 'spelling')
    return [...buttons.flat(), ...(isTyped ? [inside(element, 'Submit')] : [])]
  },

  speaking: (_, element) => [inside(element, 'Continue')],

  async spelling({ answer, letters }, element, right) {
    if (letters) {
      const wanted = [...answer.replaceAll(' ', '')]
      // Backwards, words such as "did" would be right.
      const tiles = positionsOf(right ? wanted : [...wanted.slice(1), wanted[0]!], letters)
      return tiles.map(position => element.locator('.tile').nth(position))
    }
    await element.getByRole('textbox').fill(right ? answer : 'x')
    const send = inside(element, 'Send')
    return (await send.isVisible()) ? [send] : []
  },

  statement: ({ isTrue }, element, right) => [inside(element, isTrue === right ? 'True' : 'False')],

  writing: (_, element) => [inside(element, 'Continue')],
}

/** The positions of the wanted items in the shuffled list, which may contain duplicates. */
function positionsOf(wanted: readonly string[], mixed: readonly string[]) {
  const left: (string | undefined)[] = [...mixed]
  return wanted.map(one => {
    const position = left.indexOf(one)
    left[position] = undefined
    return position
  })
}

/** Right: taps pair by pair. Wrong: taps two tiles that don't match until no tries are left. */
function tapsOn(tiles: QuestionOf<'matching'>['tiles'], right: boolean) {
  const pairs = [...tiles.keys()].sort((a, b) => tiles[a]!.cardId.localeCompare(tiles[b]!.cardId))
  if (right) return pairs
  return Array.from({ length: tiles.length + 3 }, (_, tap) => pairs[tap % 2 ? 2 : 0]!)
}

/** As many choices as the question expects. For a wrong answer, the wrong ones come first. */
function picksOf(choices: QuestionOf<'choice'>['choices'], right: boolean) {
  const positions = [...choices.keys()]
  const rightOnes = positions.filter(position => choices[position]!.right)
  const wrongOnes = positions.filter(position => !choices[position]!.right)
  return right ? rightOnes : [...wrongOnes, ...rightOnes].slice(0, rightOnes.length)
}

/** Ends the game early. The answers are saved. */
export async function leaveGame(page: Page) {
  await button(page, 'Back').tap()
  await button(page, 'Ok').tap()
  await expect(heading(page, 'Practice result')).toBeVisible()
}

interface Point {
  readonly x: number
  readonly y: number
}

/** Moves a finger over the screen, from one distance from the left to another. */
export const swipe = (page: Page, from: number, to: number, y = 650) =>
  drag(page, [
    { x: from, y },
    { x: to, y },
  ])

/** Moves two fingers apart. */
export const enlarge = (page: Page, y = 650) =>
  drag(
    page,
    [
      { x: 180, y },
      { x: 40, y },
    ],
    [
      { x: 210, y },
      { x: 350, y },
    ],
  )

/** Moves fingers over the screen, each from one point to another. */
export async function drag(page: Page, ...ways: readonly (readonly [Point, Point])[]) {
  const browser = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', at: readonly Point[]) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: at.map((point, id) => ({ ...point, id })),
    })
  const between = (from: number, to: number, part: number) => from + ((to - from) * part) / 20
  const at = (part: number) =>
    ways.map(([from, to]) => ({
      x: between(from.x, to.x, part),
      y: between(from.y, to.y, part),
    }))
  for (const [finger] of ways.entries()) await touch('touchStart', at(0).slice(0, finger + 1))
  // As slowly as a finger: browsers go back only then.
  for (let part = 1; part <= 20; part++) {
    await touch('touchMove', at(part))
    await page.waitForTimeout(10)
  }
  await touch('touchEnd', [])
}

/** Taps the first word of a question, for its translation. */
export async function tapFirstWord(page: Page) {
  // Until the dictionary is loaded, the page takes no taps.
  await expect(page.locator('app-word-list').getByRole('option').first()).toBeAttached()
  const { x, y } = await page.locator('app-question app-markup').first().evaluate(placeOfWord)
  await page.touchscreen.tap(x, y)
}

/** The position of the first word in an element's text. */
function placeOfWord(element: Element) {
  const texts = document.createTreeWalker(element.shadowRoot ?? element, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text
    const start = node.data.search(/\p{L}{2}/u)
    if (start < 0) continue
    const range = document.createRange()
    range.setStart(node, start)
    range.setEnd(node, start + 2)
    const { x, y, width, height } = range.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  }
  throw new Error('There is no word')
}
