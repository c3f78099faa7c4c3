import { expect, test } from 'vitest'
import { firstLetter } from './topic-look'

test.each([
  [' français', 'F'],
  ['🇫🇷 Français', '🇫🇷'],
  ['👩‍🔬👍 Science', '👩‍🔬'],
  ['👍🏽 Good', '👍🏽'],
  ['🏴󠁧󠁢󠁷󠁬󠁳󠁿 Wales', '🏴󠁧󠁢󠁷󠁬󠁳󠁿'],
  ['1️⃣ First', '1️⃣'],
  ['हिन्दी', 'हि'],
  ['', ''],
])('"%s" is shown as "%s"', (name, shown) => {
  expect(firstLetter(name)).toBe(shown)
})
