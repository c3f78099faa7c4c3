import type { Item } from '../ids/keep-ids'
import type { Question } from '../questions/question'
import type { Content } from './content'
import { type Course, lessonKey } from './courses'
import type { Node } from './outline'
import { factOf, type Section } from './pages'

type Source = Pick<Content, 'courses' | 'questions' | 'tabs'>

// The ids of new items are made from these names.

/** `source` is the file or the path of the folder in the outline. */
export const topicName = (source: string) => `topic/${source}`
export const cardName = (path: string) => `card/${path}`
export const courseName = ({ file }: Course) => `course/${file}`
export const lessonName = (course: Course, lesson: Section) =>
  `lesson/${course.file}/${lessonKey(lesson)}`

/** All that gets an id, in the order of the outline. Generated questions have fixed names instead. */
export const itemsOf = ({ courses, questions, tabs }: Source): Item[] => [
  ...tabs.map(tab => topicItem(tab, tab.name, questions)),
  ...courses.map(course => ({
    name: courseName(course),
    text: `[${course.file}]`,
    parts: course.lessons.map(lesson => ({
      name: lessonName(course, lesson),
      text: lesson.name,
      marks: lesson.markup.replace(/<[^>]+>/g, ' '),
      formerText: factOf(lesson, 'id'),
    })),
  })),
]

function topicItem(
  { children, id, name, source }: Node,
  path: string,
  questions: Source['questions'],
): Item {
  const written = source?.startsWith('generated:') ? [] : (questions.get(source ?? '') ?? [])
  return {
    name: topicName(source ?? path),
    text: `[${source ?? name}]`,
    id,
    parts: [
      ...children.map(child => topicItem(child, `${path}/${child.name}`, questions)),
      ...written.map(question => questionItem(question, `${source}/${question.key}`)),
    ],
  }
}

function questionItem(question: Question, path: string): Item {
  const { answers, givenId = '', notes, parts, picture, sounds, text } = question
  const isNumber = /^\d{16}$/.test(givenId)
  return {
    name: cardName(path),
    text: text || picture || '',
    marks: [...answers, text && picture, notes, sounds?.front].filter(Boolean).join(' / '),
    ...(isNumber ? { id: givenId } : { formerText: givenId }),
    parts: parts.map(part => questionItem(part, `${path}/${part.key}`)),
  }
}
