import type { Bench } from './bench'

export const storage: Bench = async ({ browser, address }) => {
  const page = await browser.newPage()
  await page.goto(`${address}bench/page.html`)
  const measured = await page.evaluate(async path => {
    const { measure }: typeof import('./storage-page') = await import(path)
    return measure()
  }, '/bench/storage-page.ts')
  await page.close()
  return [
    { name: 'saving 10,000 cards', ...measured.saving, aim: 1.5 },
    { name: 'reading 10,000 cards', ...measured.reading, aim: 1.5 },
  ]
}
