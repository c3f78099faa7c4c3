/*
 * Tries single widgets and dialogs on the /kit page, without the fixture from ./app that other
 * specs use. Each test calls openKit() first, then loads modules of the source by their path
 * inside the page, builds the parts it needs and sets their properties directly. Results and
 * functions that are needed later are put on `window`, because evaluate() can return only data.
 * Dialogs are shown without awaiting them, since their promises settle only when the test closes
 * them.
 */
import { expect, type Page, test } from '@playwright/test'
import type { ListingView } from '../src/widgets/layout/listing'
import { waitOutDoubleTap } from './app'
import { expectNone, misfits } from './axe'

async function openKit(page: Page, options = '') {
  // Collects the addresses that are refused. The caller gets this very array, so requests made
  // after openKit() returns are added as well.
  const outside: string[] = []
  await page.route('**', route => {
    // Only the local server may answer, which keeps the tests independent of the network.
    if (new URL(route.request().url()).hostname === 'localhost') return route.continue()
    outside.push(route.request().url())
    return route.abort()
  })
  await page.goto(`/kit${options}`)
  await expect(page.locator('#pages')).toBeAttached()
  return outside
}

const open = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('dialogs lie over each other, and back takes the top one', async ({ page }) => {
  await openKit(page)
  await page.evaluate(async () => {
    // The cast hides the path from TypeScript, which can't resolve it here. The browser loads it
    // from the server.
    const { showAlert } = await import('/src/widgets/dialogs/alert.ts' as string)
    const { toast } = await import('/src/widgets/dialogs/toast.ts' as string)
    const answers: unknown[] = []
    Object.assign(window, { answers })
    const ask = async (text: string) =>
      answers.push([text, await showAlert({ text, buttons: ['Yes', 'No'] })])
    // Not awaited, or evaluate() would wait for dialogs that nobody has closed yet.
    void ask('first')
    void ask('second')
    toast('Above all')
  })
  const answers = () => page.evaluate(() => (window as unknown as { answers: unknown }).answers)
  await expect(page.getByText('Above all')).toBeVisible()
  await page.keyboard.press('Escape')
  // Escape takes the dialog that was opened last and answers undefined. A button answers with its
  // index, so No gives 1 below.
  await expect.poll(answers).toEqual([['second', undefined]])
  await expect(page.getByText('first', { exact: true })).toBeVisible()
  await page.locator('app-alert').first().getByRole('button', { name: 'No' }).click()
  await expect.poll(answers).toEqual([
    ['second', undefined],
    ['first', 1],
  ])
  await expect(page.locator('app-alert')).toHaveCount(0)
})

test('a note shows the newer text that arrives, and loses nothing that was typed', async ({
  page,
}) => {
  await openKit(page)
  /** Opens the dialog. A newer note arrives before or after the learner types. */
  const write = async (typed: string, isTypedFirst: boolean) => {
    await page.evaluate(async () => {
      const { NoteDialog } = await import('/src/games/feedback/note-dialog.ts' as string)
      const dialog = Object.assign(new NoteDialog(), { saved: 'old' })
      // Keeps the promise of the answer. evaluate() waits for a returned promise, so the last step
      // of write() gets the text itself.
      Object.assign(window, { dialog, answer: dialog.show() })
    })
    const arrive = () =>
      page.evaluate(() => {
        ;(window as unknown as { dialog: { saved: string } }).dialog.saved = 'newer'
      })
    // A dialog of an earlier call may still be in the page, so the newest is taken.
    const dialog = page.locator('app-note-dialog').last()
    const field = dialog.getByRole('textbox')
    if (!isTypedFirst) {
      await arrive()
      await expect(field).toHaveValue('newer')
    }
    if (typed) await field.fill(typed)
    if (isTypedFirst) await arrive()
    await waitOutDoubleTap(page)
    await dialog.getByRole('button', { name: 'Save' }).click()
    return page.evaluate(() => (window as unknown as { answer: string }).answer)
  }
  expect(await write('', false)).toBe('newer')
  expect(await write('mine', false)).toBe('mine')
  // Text typed after the newer note was seen replaces it. If the note comes during typing, the
  // learner hasn't seen it, so both are kept with an empty line between them.
  expect(await write('mine', true)).toBe('mine\n\nnewer')
})

test('new cards are kept until each is saved, and come back if the app was closed before', async ({
  page,
}) => {
  await openKit(page)
  const shown = await page.evaluate(async () => {
    const { CardEditor } = await import('/src/screens/topic/card-editor.ts' as string)
    const side = { text: 'typed', image: '', sound: '' }
    // The hint repeats the id, which later tells from the outside which draft the editor shows.
    const draft = (id: string) => ({ id, front: side, back: side, wrong: [], hint: id })
    let kept: unknown
    const edit = async (more: object) => {
      // Remembers what the editor last asked to keep, in place of real storage.
      const keep = (draft?: unknown) => (kept = draft)
      const editor = Object.assign(new CardEditor(), { repeats: true, keep, ...more })
      void editor.show()
      await editor.updateComplete
      return editor
    }
    const submit = async (editor: HTMLElement) => {
      editor.shadowRoot!.querySelector<HTMLElement>('app-button[icon=save]')!.click()
      await new Promise(resolve => setTimeout(resolve, 500))
    }
    const ends: (() => void)[] = []
    // Each saving stays open until its function in `ends` is called. ends[0] belongs to the first
    // card, ends[1] to the second.
    const save = () => new Promise<boolean>(resolve => ends.push(() => resolve(true)))
    const editor = await edit({ save })
    for (const id of ['first', 'second', 'third']) {
      editor.draft = draft(id)
      await submit(editor)
    }
    // Only the second card is saved now. The first and the third are still on their way when the
    // app is closed.
    ends[1]!()
    await new Promise(resolve => setTimeout(resolve))
    // A copy by way of JSON fixes the state of this moment, as stored text would. The editor may
    // still change what it handed over.
    const atClosing = JSON.parse(JSON.stringify(kept))
    // Ends the second one again as well, which does nothing, because a promise settles only once.
    for (const end of ends) end()
    await editor.saving
    const atEnd = kept
    editor.remove()

    const next = await edit({ save: async () => true, draft: atClosing })
    // Says for each kept draft whether its card is already there. The first one is, so it must not
    // be offered again, and only the third is left.
    await next.resume(async ({ id }: { id: string }) => id === 'first')
    const again = next.draft.hint
    await submit(next)
    return [again, next.draft.hint, atEnd]
  })
  // The third draft comes back, the editor is empty after it is saved, and nothing is kept once
  // each saving has ended.
  expect(shown).toEqual(['third', '', undefined])
})

test('a tap beside a question closes it, but not one that insists', async ({ page }) => {
  await openKit(page)
  // A double tap opens it only once.
  await page.getByRole('button', { name: 'question', exact: true }).dblclick()
  await expect(page.getByRole('dialog')).toHaveCount(1)
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await open(page, 'question')
  await expect(page.getByRole('dialog')).toBeVisible()
  // The corner of the page lies outside the dialog, so this is a tap beside it.
  await page.mouse.click(5, 5)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await open(page, 'prompt')
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.mouse.click(5, 5)
  // The button can be clicked only if the tap beside the dialog left it open.
  await page.getByRole('button', { name: 'Remind me later' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('screen readers say the message of a dialog when it opens', async ({ page }) => {
  await openKit(page)
  const message = 'The account was deleted'
  const dialog = page.getByRole('dialog')
  const show = (title: string) =>
    page.evaluate(
      async alert => {
        const { showAlert } = await import('/src/widgets/dialogs/alert.ts' as string)
        void showAlert(alert)
      },
      { title, text: message, buttons: ['Ok'] },
    )
  await show('')
  // Without a title, the message itself has to serve as the name, or the dialog would be announced
  // without one.
  await expect(dialog).toHaveAccessibleName(message)
  await page.keyboard.press('Escape')
  // The first dialog must be gone before the next opens, since the locator would otherwise match
  // two.
  await expect(dialog).toHaveCount(0)
  await show('Warning')
  await expect(dialog).toHaveAccessibleName('Warning')
  // With a title, the name is taken, and the message moves to the description.
  await expect(dialog).toHaveAccessibleDescription(message)
})

test('a number at the edge is seen whole when a key reaches it', async ({ page }) => {
  await openKit(page)
  await page.evaluate(async () => {
    await import('/src/games/playing/question-numbers.ts' as string)
    const numbers = document.createElement('app-question-numbers')
    // Thirteen numbers in a strip of 340 pixels don't all fit, so one of them lies at the edge.
    Object.assign(numbers, { round: { index: 0, states: Array(13).fill({}) } })
    numbers.style.width = '340px'
    document.body.prepend(numbers)
  })
  const number = (name: number) =>
    page.getByRole('button', { name: `Question ${name}`, exact: true })
  await number(7).focus()
  await page.keyboard.press('Tab')
  await expect(number(8)).toBeFocused()
  // A ratio of 1 asks for the whole number. By default, a part that shows would be enough.
  await expect(number(8)).toBeInViewport({ ratio: 1 })
})

test('a note that arrives late does not replace what was typed', async ({ page }) => {
  await openKit(page)
  await open(page, 'note')
  await page.getByRole('button', { name: 'Save' }).last().click()
  await expect(page.getByText('Please type your note.')).toBeVisible()
  const field = page.getByRole('dialog').getByRole('textbox')
  const arrive = (saved: string) =>
    page
      .locator('app-note-dialog')
      .evaluate((dialog, saved) => Object.assign(dialog, { saved }), saved)
  await arrive('from the device')
  // Nothing was typed yet, so the field takes the text that arrives.
  await expect(field).toHaveValue('from the device')
  await field.fill('my own words')
  await arrive('from the service')
  // Once something is typed, later text leaves the field alone. The test above shows that it is
  // joined only at saving.
  await expect(field).toHaveValue('my own words')
})

test('tabs follow taps and swipes', async ({ page }) => {
  await openKit(page)
  const tabs = page.locator('app-tabs')
  await tabs.evaluate(element => {
    const told: number[] = []
    Object.assign(window, { told })
    element.addEventListener('tab-selected', event => told.push((event as CustomEvent).detail))
  })
  const told = () => page.evaluate(() => (window as unknown as { told: number[] }).told)
  await tabs.getByRole('tab').nth(2).click()
  await tabs.scrollIntoViewIfNeeded()
  // The page of the tab has to slide in fully first, so that the next tap falls on a tab that is
  // already at rest.
  await expect(page.locator('app-failed[offline]')).toBeInViewport({ ratio: 0.9 })
  await tabs.getByRole('tab').nth(2).click()
  // A tap on the selected tab is told again, but the sliding that a tap causes is not, which would
  // add further entries.
  expect(await told()).toEqual([2, 2])
  // Scrolls back by the width of one page, as a swipe does: from the tab with index 2 to 1.
  await tabs.locator('.pages').evaluate(pages => pages.scrollBy({ left: -pages.clientWidth }))
  await expect.poll(told).toEqual([2, 2, 1])
  await expect(tabs.getByRole('tab').nth(1)).toHaveAttribute('aria-selected', 'true')
})

test('the focus comes back when the sign for loading goes', async ({ page }) => {
  await openKit(page)
  const tab = page.getByRole('tab').nth(1)
  await tab.focus()
  await page.evaluate(async () => {
    const { showLoading } = await import('/src/widgets/dialogs/loading.ts' as string)
    // showLoading() returns the function that ends it. A function can't be returned from
    // evaluate(), so it waits on the window.
    Object.assign(window, { end: showLoading() })
  })
  await expect(tab).not.toBeFocused()
  await page.evaluate(() => (window as unknown as { end(): void }).end())
  await expect(tab).toBeFocused()
})

test('a ranking tells the places', async ({ page }) => {
  await openKit(page)
  const list = page.locator('#people-listing app-listing')
  await list.evaluate(element => {
    ;(element as ListingView).ranked = true
  })
  await expect(list.getByRole('button', { name: /^2\s+Learner 39/ })).toBeAttached()
})

test('a page that arrives only adds its own rows to the list', async ({ page }) => {
  await openKit(page)
  const list = page.locator('#people-listing app-listing')
  await list.scrollIntoViewIfNeeded()
  const person = (id: number) => list.getByText(`Learner ${id}`, { exact: true })
  const tryAgain = list.getByRole('button', { name: 'Try Again' })
  await expect(person(29)).toBeAttached()
  // Rows that arrive make the list longer, so a single scroll may not reach the end. The short
  // timeout inside lets the block scroll again soon.
  await expect(async () => {
    await page.locator('#people-listing').evaluate(phone => phone.scrollTo(0, phone.scrollHeight))
    await expect(tryAgain).toBeVisible({ timeout: 500 })
  }).toPass()
  const made = await list.evaluateHandle(async element => {
    const view = element as ListingView<{ id: number }>
    const { row } = view
    const ids: number[] = []
    // Wraps the function that makes a row, to note the id of each one that is made.
    view.row = item => {
      ids.push(item.id)
      return row(item)
    }
    await view.updateComplete
    // The new function makes the list draw its rows again. splice(0) throws those ids away, and
    // since the array it returns is truthy, the expression gives the same array, now empty.
    return ids.splice(0) && ids
  })
  await tryAgain.click()
  await expect(person(16)).toBeAttached()
  // Ids fall towards the end of the list. A row made anew among the older ones would have a number
  // above 16 and raise the maximum.
  expect(await made.evaluate(ids => Math.max(...ids))).toBe(16)
})

test('a talk opens at its end, and older pages come without a jump', async ({ page }) => {
  await openKit(page)
  const talk = page.locator('#talk-listing')
  const message = (id: number) => talk.getByText(`Message ${id}`, { exact: true })
  await talk.scrollIntoViewIfNeeded()
  await expect(message(60)).toBeInViewport()
  // Rounded, so that fractions of a pixel don't count as a jump.
  const topOf = async (id: number) => Math.round((await message(id).boundingBox())!.y)
  const scrollUp = () => talk.evaluate(element => element.scrollTo(0, 120))

  await scrollUp()
  // Taken before the older page is in place. After it has been added above, message 50 must stand
  // at the same height.
  const before = await topOf(50)
  await expect(message(48)).toBeAttached()
  await expect.poll(() => topOf(50)).toBe(before)

  await scrollUp()
  // The page after that doesn't come by itself, so the second half of the test also covers rows
  // that are added after a retry.
  const tryAgain = talk.getByRole('button', { name: 'Try Again' })
  await tryAgain.scrollIntoViewIfNeeded()
  // The oldest message, which loses the date above it when older ones come.
  const oldest = await topOf(37)
  await tryAgain.click()
  await expect(message(36)).toBeAttached()
  await expect.poll(() => topOf(37)).toBe(oldest)
  await page.locator('#send').click()
  // Sending must bring the end of the talk into view, even from far up among the old messages.
  await expect(talk.locator('app-list-item').last()).toBeInViewport()
})

test('markup keeps what reads well and loses what could do harm', async ({ page }) => {
  await openKit(page)
  // Pairs of markup and what is left of it. Scripts, event handlers and form fields go, while the
  // text in a form stays. Of a style, only the colour is kept. Frames vanish if they use http,
  // srcdoc or the app's own origin, and another https address becomes a link.
  const cases: [given: string, kept: string][] = [
    ['<b>a</b><script>x()</script>', '<b>a</b>'],
    ['<img src="a.png" onerror="x()">', '<img src="a.png">'],
    ['<a href="javascript:x()">a</a>', '<a>a</a>'],
    [
      '<a href="https://a.org">a</a>',
      '<a href="https://a.org" target="_blank" rel="noopener noreferrer">a</a>',
    ],
    [
      '<p style="color: red; position: fixed; background: url(https://a.org)">a</p>',
      '<p style="color: red;">a</p>',
    ],
    ['<font color="blue">a</font>', '<font color="blue">a</font>'],
    [
      '<table><tbody><tr><td colspan="2">a</td></tr></tbody></table>',
      '<table><tbody><tr><td colspan="2">a</td></tr></tbody></table>',
    ],
    ['<math><mi>x</mi></math>', '<math><mi>x</mi></math>'],
    ['<form><input>a</form><style>p{}</style>', 'a'],
    ['<iframe src="http://a.org"></iframe><iframe srcdoc="a"></iframe>', ''],
    [`<iframe src="${page.url()}"></iframe>`, ''],
    [
      '<iframe src="https://a.org/v"></iframe>',
      '<a href="https://a.org/v" target="_blank" rel="noopener noreferrer">See details</a>',
    ],
  ]
  const clean = (markup: string) =>
    page.evaluate(async markup => {
      const { sanitise } = await import('/src/widgets/media/sanitise.ts' as string)
      const place = document.createElement('div')
      place.append(sanitise(markup))
      return place.innerHTML
    }, markup)
  // The given markup is also the message, so a failure names its case.
  for (const [given, kept] of cases) expect(await clean(given), given).toBe(kept)
  const frame = await clean('<iframe src="https://player.vimeo.com/v" onload="x()"></iframe>')
  // Frames of this player stay frames, but within a sandbox and without their handler.
  expect(frame).toContain('sandbox="allow-scripts')
  expect(frame).not.toContain('onload')
})

test('words are marked in the text and never inside markup', async ({ page }) => {
  await openKit(page)
  const marked = await page.evaluate(async () => {
    const { highlight } = await import('/src/widgets/media/highlight.ts' as string)
    const place = document.createElement('div')
    place.innerHTML = '<b class="b">Bold</b> (b) & <math><mi>b</mi></math>'
    // The bracket has a meaning in patterns and must be taken literally, and the blank must mark
    // nothing. The b also finds the capital B, but neither the class nor the formula.
    highlight(place, ['b', '(', ' '])
    return place.innerHTML
  })
  expect(marked).toBe(
    '<b class="b"><mark>B</mark>old</b> <mark>(</mark><mark>b</mark>) &amp; <math><mi>b</mi></math>',
  )
})

test('formulas are drawn without a public address', async ({ page }) => {
  const refused: string[] = []
  // Listening begins before the page loads, or messages from its start would be lost.
  page.on('console', message => {
    const text = message.text()
    // The connection of the development server is blocked too, which doesn't matter.
    if (text.includes('Content Security Policy') && !text.includes('ws:')) refused.push(text)
  })
  const outside = await openKit(page)
  const formulas = page.locator('#markup mjx-container')
  // Waiting for all four also makes sure that the drawing is done before the two lists are judged.
  await expect(formulas).toHaveCount(4)
  await expect(formulas.first().locator('svg').first()).toBeVisible()
  expect(outside).toEqual([])
  expect(refused).toEqual([])
})

test('screen readers say formulas, also those of buttons', async ({ page }) => {
  const names = async (formulas: readonly string[]) => {
    await page.evaluate(formulas => {
      const buttons = formulas.map(text => {
        const button = document.createElement('button')
        button.append(Object.assign(document.createElement('app-markup'), { text }))
        return button
      })
      // Replaces the whole body, so the buttons counted below are just those made here.
      document.body.replaceChildren(...buttons)
    }, formulas)
    const buttons = page.getByRole('button')
    // Formulas are drawn some time after their text is set. Reading the labels earlier would find
    // no math element.
    await expect(buttons.locator('math')).toHaveCount(formulas.length)
    return buttons.evaluateAll(all =>
      all.map(({ firstElementChild }) =>
        firstElementChild!.shadowRoot!.querySelector('math')!.getAttribute('aria-label'),
      ),
    )
  }
  // The key is the source and the value is what is said. Both lists keep the order in which they
  // are written here, so they can be compared as a whole.
  const cases = {
    '$F = m \\cdot a$': 'F = m times a',
    '$F = \\frac{m}{a}$': 'F = m over a',
    '$F = m^{2} \\cdot a$': 'F = m squared times a',
    '$\\frac{-b \\pm \\sqrt{b^{2} - 4ac}}{2a}$':
      '(− b ± square root of (b squared − 4 a c)) over (2 a)',
    '$2 H_{2} + O_{2} \\rightarrow 2 H_{2}O$': '2 H 2 + O 2 → 2 H 2 O',
    '\\(\\sqrt[3]{x} + \\sin 90^{\\circ}\\)': 'root 3 of x + sin 90 °',
    "\\(Ca^{2+} \\int_0^1 f'(x) dx\\)": 'C a 2 + ∫ 0 1 f ′ ( x ) d x',
    '\\(\\begin{pmatrix} 1 & 2 \\\\ 3 & 4 \\end{pmatrix}\\)': '( 1, 2; 3, 4 )',
    '<math><msup><mi>x</mi><mi>n</mi></msup></math>': 'x to the power of n',
  }
  await openKit(page)
  expect(await names(Object.keys(cases))).toEqual(Object.values(cases))
  // Checks the name of the button itself, which the browser puts together from its content.
  await expect(page.getByRole('button', { name: 'F = m over a', exact: true })).toBeVisible()
  // The words between the parts follow the language of the page: "over" becomes "sur".
  await openKit(page, '?language=21')
  expect(await names(['$\\frac{3}{4}$'])).toEqual(['3 sur 4'])
})

test('a formula that takes too long can be read in its source until it is drawn', async ({
  page,
}) => {
  let arrive = () => {}
  // The function given to a promise runs at once, so arrive() is the real one before the route can
  // need it.
  const arrived = new Promise<void>(resolve => {
    arrive = resolve
  })
  await page.route('**/mathjax/startup.js', async route => {
    await arrived
    await route.continue()
  })
  await page.clock.install()
  // The page counts as loaded only with this script.
  await page.goto('/kit', { waitUntil: 'commit' })
  const source = page.locator('#markup').getByText('E = mc^{2}')
  // Checked as attached first, because toBeHidden() also passes when there is no such element.
  await expect(source).toBeAttached()
  await expect(source).toBeHidden()
  // Jumps ahead while the script is still held, so the source must appear without any answer from
  // the server.
  await page.clock.fastForward(15_000)
  await expect(source).toBeVisible()
  arrive()
  await expect(page.locator('#markup mjx-container').first()).toBeVisible()
  // The source has to give way to the drawing, not stay beside it.
  await expect(source).toHaveCount(0)
})

test('a picture is picked or pasted, made smaller, and nothing comes of closing the sheet', async ({
  page,
}) => {
  await openKit(page)
  const choose = () =>
    page.evaluate(async () => {
      const { choosePicture } = await import('/src/widgets/media/choose-picture.ts' as string)
      // Clears the previous result, or the next poll would pass on the old size.
      Object.assign(window, { size: undefined })
      void choosePicture().then(async (picture?: Blob) => {
        // If nothing was picked, a blank of 1 × 1 stands in. This tells a closed sheet from one
        // that hasn't answered yet, where the size is undefined.
        const { width, height } = picture ? await createImageBitmap(picture) : new ImageData(1, 1)
        Object.assign(window, { size: [picture?.type, width, height] })
      })
    })
  const size = () => page.evaluate(() => (window as unknown as { size: unknown }).size)
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="400"></svg>'

  await choose()
  // Waits from before the click, since the event could otherwise pass unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Album' }).click()
  await (await chooser).setFiles({
    name: 'a.svg',
    mimeType: 'image/svg+xml',
    buffer: Buffer.from(svg),
  })
  // The picture of 1200 × 400 is halved to 600 × 200, so its proportions stay, and it becomes a
  // JPEG.
  await expect.poll(size).toEqual(['image/jpeg', 600, 200])

  await choose()
  // The previous dialog may still be closing.
  await expect(page.locator('dialog[open]')).toBeVisible()
  await page.evaluate(content => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([content], 'a.svg', { type: 'image/svg+xml' }))
    // If the focus lies in a shadow root, activeElement is its host. The event bubbles and is
    // composed, so that listeners further up receive it.
    document.activeElement!.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, composed: true }),
    )
  }, svg)
  await expect.poll(size).toEqual(['image/jpeg', 600, 200])

  await choose()
  await page.keyboard.press('Escape')
  await expect.poll(size).toEqual([undefined, 1, 1])
})

test('the Enter that confirms a Japanese word in Safari sends nothing', async ({ page }) => {
  await openKit(page)
  await page.evaluate(async () => {
    await import('/src/screens/talk/composer.ts' as string)
    const [field, composer] = ['app-text-field', 'app-composer'].map(name => {
      const element = Object.assign(document.createElement(name), { value: '日本' })
      element.id = name
      return element
    })
    const sent: string[] = []
    field!.addEventListener('enter', () => sent.push('field'))
    composer!.addEventListener('send', () => sent.push('composer'))
    document.body.prepend(field!, composer!)
    Object.assign(window, { sent })
  })
  const sent = () => page.evaluate(() => (window as unknown as { sent: string[] }).sent)
  const fields = ['app-text-field', 'app-composer'].map(name =>
    page.locator(`#${name}`).getByRole('textbox'),
  )
  for (const field of fields) {
    // Key code 229 marks a key that the input method has used. Safari sends it with the Enter that
    // confirms a word, when the composition is already over.
    await field.dispatchEvent('keydown', { key: 'Enter', keyCode: 229, composed: true })
  }
  expect(await sent()).toEqual([])
  // A plain Enter must send. This also shows that the empty list above isn't due to listeners that
  // don't work.
  for (const field of fields) await field.press('Enter')
  expect(await sent()).toEqual(['field', 'composer'])
})

test('clicks on the label lead into the field, also for pasting', async ({ context, page }) => {
  // Reading and writing the clipboard needs permission, which the context must have before the
  // page uses it.
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await openKit(page)
  await page.evaluate(() => navigator.clipboard.writeText('ann@example.org'))
  const field = page.locator('app-text-field[type=email]').first()
  await field.locator('.label').dblclick()
  // The shortcut goes to whatever has the focus, so it fills the field only if the clicks on the
  // label led there.
  await page.keyboard.press('Control+V')
  await expect(field.getByRole('textbox')).toHaveValue('ann@example.org')
})

test('a bar can be seen above a long label, and beside a short one', async ({ page }) => {
  await openKit(page)
  const bar = page.locator('app-progress-bar').first()
  const long = '100 % des utilisateurs ont répondu correctement'
  for (const label of [long, '5/12']) {
    await bar.evaluate((bar, label) => Object.assign(bar, { label }), label)
    const track = (await bar.getByRole('img', { name: label }).boundingBox())!
    const words = (await bar.getByText(label).boundingBox())!
    expect(track.width).toBeGreaterThan(100)
    // True if the bar ends above the words. That must hold for the long label and must not for the
    // short one.
    expect(track.y + track.height <= words.y).toBe(label === long)
  }
})

test('of two right answers in a challenge, only the one that counts has a green tick', async ({
  page,
}) => {
  await openKit(page)
  const scores = await page.evaluate(async () => {
    const { ChallengeAnswersView } = await import('/src/screens/challenge/answers.ts' as string)
    const { finishCouple, outcomeOf, writeAnswers } = await import(
      '/shared/learning/challenges.ts' as string
    )
    const { ChallengeCoupleInfo } = await import('/shared/records/index.ts' as string)
    // A negative time stands for a wrong answer: -1000 becomes wrong after 1000. Positions serve
    // as ids, beginning with 0.
    const answers = (...times: number[]) =>
      new Map(
        times.map((time, id) => [`${id}`, { right: time > 0, time: Math.abs(time), index: 0 }]),
      )
    const anns = answers(3000, 2000, 2000, 4000)
    const open = ChallengeCoupleInfo.create({
      ...{ hostId: 'a', hostName: 'Ann', competitorId: 'b', competitorName: 'Bob' },
      hostsAnswers: writeAnswers(new Map([['a', anns]])),
    })
    // Bob wins the first question with 2000 against 3000 and loses the second. The third is a tie,
    // which counts for him. In the fourth he is quicker but wrong, so it goes to Ann: two points
    // each.
    const couple = finishCouple(open, 1, answers(2000, 3000, 2000, -1000))
    const game = { quizzes: [...anns.keys()].map(id => ({ id })), answers: anns }
    document.body.replaceChildren(
      Object.assign(new ChallengeAnswersView(), { couples: [couple], game }),
    )
    return outcomeOf(couple).scores
  })
  expect(scores).toEqual({ host: 2, competitor: 2 })
  const names = [
    'Question 1: Ann: Correct (Bob was quicker), Bob: Correct',
    'Question 2: Ann: Correct, Bob: Correct (Ann was quicker)',
    'Question 3: Ann: Correct (Bob was quicker), Bob: Correct',
    'Question 4: Ann: Correct, Bob: Incorrect',
  ]
  const questions = page.locator('app-challenge-answers').getByRole('button')
  for (const [index, name] of names.entries()) {
    await expect(questions.nth(index)).toHaveAccessibleName(name)
  }
  // The host's sign comes first in each row and the competitor's last, so the green ticks on each
  // side must add up to the score.
  await expect(page.locator('.sign.right:first-child')).toHaveCount(scores.host)
  await expect(page.locator('.sign.right:last-child')).toHaveCount(scores.competitor)
  // The names are checked at the usual size. The narrow screen then shows whether words still fit.
  await page.setViewportSize({ width: 320, height: 568 })
  await expectNone(() => misfits(page), 'words on a small phone')
})
