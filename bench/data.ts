import type { Bench } from './bench'

export const data: Bench = async ({ browser, address }) => {
  const page = await browser.newPage()
  await page.goto(`${address}bench/page.html`)
  const measured = await page.evaluate(async path => {
    const { measure }: typeof import('./data-page') = await import(path)
    return measure()
  }, '/bench/data-page.ts')
  await page.close()
  return [
    { name: 'opening a topic of 5,000 cards', ...measured.opening, aim: 2 },
    { name: 'saving a game of 20 answers', ...measured.saving, aim: 2 },
    { name: 'starting with 50,000 answered cards', ...measured.starting, aim: 2 },
  ]
}
