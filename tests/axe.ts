import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, type Page } from '@playwright/test'
import type { AxeResults, RunOptions } from 'axe-core'

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** What axe finds on the page: missing names and headings, low contrasts, areas that keys can't scroll. */
async function problemsOn(page: Page, options: RunOptions) {
  await page.evaluate(axe)
  const run = `axe.run(${JSON.stringify(options)})`
  const { violations } = (await page.evaluate(run)) as AxeResults
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html).join('\n')}`)
}

/** Repeated for a while, since contrasts and places are wrong while something fades in. */
export const expectNone = (find: () => Promise<string[]>, screen: string) =>
  expect.configure({ soft: true }).poll(find, { message: screen, timeout: 20_000 }).toEqual([])

/** Checks the page with all rules, or with those in the options. */
export const check = (page: Page, screen: string, options: RunOptions = {}) =>
  expectNone(() => problemsOn(page, options), screen)

/** Words that are broken over two lines, and buttons that leave the page. */
export const misfits = (page: Page) =>
  page.evaluate(() => {
    const found: string[] = []
    const search = (root: ParentNode) => {
      for (const element of root.querySelectorAll('*')) {
        if (element.shadowRoot) search(element.shadowRoot)
        if (!element.checkVisibility({ visibilityProperty: true })) continue
        const { right } = element.getBoundingClientRect()
        if (element.localName === 'app-button' && right > innerWidth) found.push(element.outerHTML)
        for (const text of element.childNodes) {
          if (!(text instanceof Text)) continue
          for (const { 0: word, index } of text.data.matchAll(/[^\s-]+/g)) {
            const range = new Range()
            range.setStart(text, index)
            range.setEnd(text, index + word.length)
            const lines = new Set([...range.getClientRects()].map(({ top }) => Math.round(top)))
            if (lines.size > 1) found.push(word)
          }
        }
      }
    }
    search(document)
    return found
  })

/** As set in the browser, whose usual size is 16. */
export async function setTextSize(page: Page, standard: number) {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Page.setFontSizes', { fontSizes: { standard, fixed: standard } })
}
