/*
 * Runs the data page in the browser and gives each of its three comparisons a name and an allowed
 * multiple.
 */
import { type Bench, measureOnPage } from './bench'

export const data: Bench = async context => {
  const measured = await measureOnPage<typeof import('./data-page')>(context, 'data-page')
  return [
    { name: 'opening a topic of 5,000 cards', ...measured.opening, aim: 2 },
    { name: 'saving a game of 20 answers', ...measured.saving, aim: 2 },
    { name: 'starting with 50,000 answered cards', ...measured.starting, aim: 2.5 },
  ]
}
