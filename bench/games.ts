import { type Bench, measureOnPage } from './bench'

export const games: Bench = async context => {
  const { reading, start, frame, mark, next } = await measureOnPage<typeof import('./games-page')>(
    context,
    'games-page',
  )
  // Less than 50 ms, or three frames, feels immediate.
  return [
    { name: 'first question of 5,000 cards', baseline: reading, ours: start, aim: 2 },
    { name: 'tapped answer to its mark', baseline: frame, ours: mark, aim: 3 },
    { name: 'next question', baseline: frame, ours: next, aim: 6 },
  ]
}
