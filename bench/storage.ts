/*
 * Turns what was measured in the page into three rows with aims. The last one is a time in
 * milliseconds, multiplied by `slowdown` to stand for a simple phone.
 */
import { type Bench, measureOnPage } from './bench'
import { slowdown } from './first-visit'

export const storage: Bench = async context => {
  const measured = await measureOnPage<typeof import('./storage-page')>(context, 'storage-page')
  return [
    { name: 'saving 10,000 cards', ...measured.saving, aim: 1.5 },
    { name: 'reading 10,000 cards', ...measured.reading, aim: 1.5 },
    {
      name: 'reading again after coming back to the window, on a simple phone',
      ours: measured.comingBack * slowdown,
      aim: 200,
      unit: 'ms',
    },
  ]
}
