/*
 * Checks that a name is shortened to its first whole sign, with leading blanks and direction marks
 * skipped and joined emoji kept together.
 */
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
  ['प्रिया', 'प्रि'],
  ['გიორგი', 'გ'],
  ['เจนจิรา', 'เจ'],
  ['\u2068محمد\u2069', 'م'],
  ['e\u0301cole', 'E\u0301'],
  ['', ''],
])('"%s" is shown as "%s"', (name, shown) => {
  expect(firstLetter(name)).toBe(shown)
})
