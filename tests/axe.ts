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
