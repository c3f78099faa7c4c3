import type { Bench } from './bench'

export const games: Bench = async ({ browser, address }) => {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  await page.goto(`${address}bench/page.html`)
  const { reading, start, frame, mark, next } = await page.evaluate(async path => {
    const { measure }: typeof import('./games-page') = await import(path)
    return measure()
  }, '/bench/games-page.ts')
  await page.close()
  // People take 50 ms for at once, which are three frames.
  return [
    { name: 'first question of 5,000 cards', baseline: reading, ours: start, aim: 2 },
    { name: 'tapped answer to its mark', baseline: frame, ours: mark, aim: 3 },
    { name: 'next question', baseline: frame, ours: next, aim: 6 },
  ]
}
