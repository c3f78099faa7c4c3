/*
 * Builds the tree of everything that needs an id: tabs with their folders, topics and questions,
 * then courses with their lessons. Each item has a name, made from paths and keys, and texts that
 * describe it. A changed path or key therefore gives another name.
 */
import type { Item } from '../ids/keep-ids'
import type { Question } from '../questions/question'
import { type CourseText, lessonKey } from './courses'
import type { OutlineNode } from './outline'
import { propertyOf, type Section } from './pages'
import type { ParsedContent } from './parse-content'
import { isGenerated } from './topics'

// The ids of new items are made from these names.

/** `source` is that of the topic, or the path of the folder in the outline. */
export const topicName = (source: string) => `topic/${source}`
export const cardName = (path: string) => `card/${path}`
export const courseName = ({ file }: CourseText) => `course/${file}`
export const lessonName = (course: CourseText, lesson: Section) =>
  `lesson/${course.file}/${lessonKey(lesson)}`

/** All that gets an id, in the order of the outline. Generated questions have fixed names instead. */
export const itemsOf = ({ courses, tabs, topics }: ParsedContent): Item[] => [
  ...tabs.map(tab => topicItem(tab, tab.name, topics)),
  ...courses.map(course => ({
    name: courseName(course),
    text: `[${course.file}]`,
    parts: course.lessons.map(lesson => ({
      name: lessonName(course, lesson),
      text: lesson.name,
      details: lesson.markup.replace(/<[^>]+>/g, ' '),
      formerText: propertyOf(lesson, 'id'),
    })),
  })),
]

/**
 * A topic is named after its source, so it can move in the outline without a new name. A folder
 * has only its path, such as "topic/T/A" for A in the tab T, and changes its name with any folder
 * above it.
 */
function topicItem(
  { children, id, name, source }: OutlineNode,
  path: string,
  topics: ParsedContent['topics'],
): Item {
  const questions = source && !isGenerated(source) ? topics.get(source)?.questions : undefined
  return {
    name: topicName(source ?? path),
    text: `[${source ?? name}]`,
    id,
    parts: [
      ...children.map(child => topicItem(child, `${path}/${child.name}`, topics)),
      ...(questions ?? []).map(question => questionItem(question, `${source}/${question.key}`)),
    ],
  }
}

function questionItem(question: Question, path: string): Item {
  const { answers, givenId = '', notes, parts, picture, sounds, text } = question
  // Exactly 16 digits are taken as the id itself; anything else, such as "hot", is passed on as a
  // former text.
  const isNumber = /^\d{16}$/.test(givenId)
  // A card with only a picture has it as its text, and the details then leave it out: "🐙" with
  // "octopus".
  return {
    name: cardName(path),
    text: text || picture || '',
    details: [...answers, text && picture, notes, sounds?.front].filter(Boolean).join(' / '),
    ...(isNumber ? { id: givenId } : { formerText: givenId }),
    parts: parts.map(part => questionItem(part, `${path}/${part.key}`)),
  }
}
