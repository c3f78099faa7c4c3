import { type Bench, measureOnPage } from './bench'

export const storage: Bench = async surroundings => {
  const measured = await measureOnPage<typeof import('./storage-page')>(
    surroundings,
    'storage-page',
  )
  return [
    { name: 'saving 10,000 cards', ...measured.saving, aim: 1.5 },
    { name: 'reading 10,000 cards', ...measured.reading, aim: 1.5 },
  ]
}
