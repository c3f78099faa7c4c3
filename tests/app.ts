import { test as base, expect, type Locator, type Page } from '@playwright/test'
import { startServer } from '../server/server'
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
  await expect(page.locator('#cover, #stage > [aria-busy]')).toHaveCount(0, { timeout: 20_000 })
}

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })

/** Waits until the service worker has stored the whole app. */
export async function keepApp(page: Page) {
  await page.evaluate(() => navigator.serviceWorker.ready)
  const hasFormulas = () =>
    page.evaluate(async () => (await caches.match('/mathjax/ui/safe.js')) !== undefined)
  await expect.poll(hasFormulas, { message: 'formulas are kept last', timeout: 20_000 }).toBe(true)
}

export async function goOffline(page: Page) {
  await keepApp(page)
  await page.context().setOffline(true)
}

export const heading = (page: Page, name: string) =>
  page.getByRole('heading', { name, exact: true })

interface Shown {
  kind: string
  answer: string
  letters?: string[]
  choices: { right: boolean }[]
  isTrue: boolean
  tiles: { cardId: string }[]
  words: string[]
  sentences: string[]
  parts: Shown[]
}

/** Answers the current question, of any kind. */
export async function answerRight(page: Page) {
  const buttons = await buttonsThatAre(page, true)
  for (const button of buttons) await button.tap()
}

/** Starts a game in which each question has only one card. */
export async function beginSingles(page: Page) {
  await button(page, 'See all').first().tap()
  await button(page, 'Start').tap()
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

export async function answerWrong(page: Page) {
  const buttons = await buttonsThatAre(page, false)
  for (const button of buttons) await button.tap()
}

/** The elements to tap for a right or wrong answer. */
async function buttonsThatAre(page: Page, right: boolean) {
  const element = page.locator('app-question').first()
  const question = await element.evaluate(
    element => (element as unknown as { question: Shown }).question,
  )
  if (question.kind !== 'passage') return buttonsOf(page, element, question, right)
  const parts = question.parts.map((part, index) =>
    buttonsOf(page, element.locator('app-question').nth(index), part, right),
  )
  const buttons = (await Promise.all(parts)).flat()
  // Typed answers are submitted together with all others.
  const isTyped = question.parts.some(({ kind }) => kind === 'spelling')
  return isTyped ? [...buttons, button(page, 'Submit')] : buttons
}

async function buttonsOf(page: Page, element: Locator, question: Shown, right: boolean) {
  if (question.kind === 'statement') {
    return [button(page, question.isTrue === right ? 'True' : 'False')]
  }
  if (question.letters) {
    const letters = [...question.answer.replaceAll(' ', '')]
    const tiles = positionsOf(right ? letters : letters.toReversed(), question.letters)
    return tiles.map(position => element.locator('.tile').nth(position))
  }
  if (question.kind === 'spelling') {
    await element.getByRole('textbox').fill(right ? question.answer : 'x')
    const send = element.getByRole('button', { name: 'Send', exact: true })
    return (await send.isVisible()) ? [send] : []
  }
  if (question.kind === 'order') {
    const order = positionsOf(question.sentences[0]!.split(' '), question.words)
    const words = element.locator('.pool button')
    return (right ? order : order.toReversed()).map(position => words.nth(position))
  }
  const positions =
    question.kind === 'matching' ? tapsOn(question.tiles, right) : picksOf(question.choices, right)
  const buttons = element.locator('.tiles > .tile > button, .choices button')
  return positions.map(position => buttons.nth(position))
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
function tapsOn(tiles: Shown['tiles'], right: boolean) {
  const pairs = [...tiles.keys()].sort((a, b) => tiles[a]!.cardId.localeCompare(tiles[b]!.cardId))
  if (right) return pairs
  return Array.from({ length: tiles.length + 3 }, (_, tap) => pairs[tap % 2 ? 2 : 0]!)
}

/** As many choices as the question expects. For a wrong answer, the wrong ones come first. */
function picksOf(choices: Shown['choices'], right: boolean) {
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
