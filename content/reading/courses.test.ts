/*
 * Takes one sound course and breaks it in one place for each row of the table, to see that the
 * mistake is named. Courses and news add to the same list of mistakes, which is only looked at
 * after both have been read.
 */
import { expect, test } from 'vitest'
import { Mistakes, type SourceError } from '../files/mistakes'
import { readCourses } from './courses'
import { readNews } from './news'

const about = `# Rivers

category: Geography
picture: 🌊
teacher: Ann
summary: All about them

<p>Long ones.</p>
`
const lesson = `## The Nile

practice: rivers.txt
document: map.html A map

<p><img src="🌍"> It is $6.7 \\cdot 10^{3}$ km long.</p>
`

function mistakesIn(course: string, news = '') {
  const mistakes = new Mistakes()
  const files = new Map([
    ['courses/rivers.md', course],
    ['documents/map.html', '<p>A map</p>'],
    ['news.md', news],
  ])
  readCourses(files, new Set(['rivers.txt']), mistakes)
  readNews(files, mistakes)
  // Only `throwIfAny` is in here, so an error while reading still fails the test.
  try {
    mistakes.throwIfAny()
    return []
  } catch (error) {
    return (error as SourceError).mistakes
  }
}

test('a course that leads everywhere it says is fine', () => {
  expect(mistakesIn(about + lesson, '## New\n\ndate: 2026-01-31\n\n<p>Read it.</p>')).toEqual([])
})

test.each([
  ['a missing property', about.replace('teacher: Ann\n', '') + lesson, 'needs a line "teacher'],
  ['no lessons', about, 'without lessons'],
  ['an unknown topic', about + lesson.replace('rivers.txt', 'lakes.txt'), ':11: no topic'],
  ['a missing document', about + lesson.replace('map.html', 'sea.html'), ':12: there is no file'],
  [
    'an unknown property',
    about + lesson.replace('practice', 'practise'),
    ':11: unknown "practise:"',
  ],
  ['a missing picture', about + lesson.replace('🌍', 'globe.svg'), 'the picture "globe.svg"'],
  ['a flat formula', about + lesson.replace('\\cdot 10^{3}', '* 10^3'), 'write $6.7 * 10^{3}$'],
  [
    'an unknown kind of members',
    about.replace('teacher', 'members: none\nteacher') + lesson,
    'members: approved',
  ],
  ['two lessons of one name', about + lesson + lesson, 'this name is taken'],
  ['a lesson without text', `${about}## The Nile\n`, 'has no text'],
])('%s is named with its place', (_, course, reason) => {
  expect(mistakesIn(course).join('\n')).toContain(reason)
})

test('news need a date', () => {
  // The whole list is compared, so the course beside the article must not add a mistake.
  expect(mistakesIn(about + lesson, '## New\n\n<p>Read it.</p>')).toEqual([
    'news.md:1: an article needs a line "date: 2026-01-31"',
  ])
})
