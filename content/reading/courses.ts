/*
 * Splits each file of a course into its first section, which describes the course, and the lessons
 * after it. The checks add to a shared list of mistakes and go on, so a course is returned even if
 * something in it is wrong, and the caller has to look at the list before using it. The sources of
 * the topics must be known beforehand, since lessons refer to them.
 */
import type { Files } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import { languageOf } from './language'
import { checkSections, parsePage, propertiesOf, propertyOf, type Section } from './pages'

/** A course as it is written. */
export interface CourseText {
  file: string
  about: Section
  lessons: readonly Section[]
}

const needed = ['category', 'picture', 'teacher', 'summary']
const known = ['members', ...needed, 'language', 'practice', 'document', 'video', 'id']

/** The members of a course that learners can only join with its teacher's consent. */
const approved = 'approved'
export const isOpenToAll = ({ about }: CourseText) => propertyOf(about, 'members') !== approved

/**
 * Files in subfolders count, too, since the dot also matches a slash.
 */
export const isCourse = (file: string) => /^courses\/.+\.md$/.test(file)

/** Reads and checks the courses. Their lessons can refer to topics with these sources. */
export const readCourses = (
  files: Files,
  sources: ReadonlySet<string>,
  mistakes: Mistakes,
): CourseText[] =>
  [...files.keys()].filter(isCourse).flatMap(file => {
    const [about, ...lessons] = parsePage(file, files.get(file)!, known, mistakes)
    // Without any section there is nothing to check, and the empty list makes `flatMap` leave the
    // file out.
    if (!about) return []
    const course = { file, about, lessons }
    checkCourse(course, mistakes)
    checkLessons(course, files, sources, mistakes)
    checkSections(file, [about, ...lessons], files, mistakes)
    return course
  })

function checkCourse({ file, about, lessons }: CourseText, mistakes: Mistakes) {
  const wrong = (reason: string) => mistakes.add(file, about.line, reason)
  for (const key of needed) {
    if (!propertyOf(about, key)) wrong(`a course needs a line "${key}: …"`)
  }
  const language = propertyOf(about, 'language')
  if (language && !languageOf(language)) wrong(`unknown language "${language}"`)
  const members = propertyOf(about, 'members')
  if (members && members !== approved) {
    wrong(`"members: ${approved}" is the only kind; without it, all learners can join`)
  }
  // A second "# …" in the file arrives here as a lesson of depth 1 and is refused.
  if (about.depth !== 1 || lessons.some(({ depth }) => depth !== 2)) {
    wrong('a file has one course "# …", and lessons "## …"')
  }
  if (!lessons.length) wrong('a course without lessons')
}

function checkLessons(
  { file, lessons }: CourseText,
  files: Files,
  sources: ReadonlySet<string>,
  mistakes: Mistakes,
) {
  const wrong = (line: number, reason: string) => mistakes.add(file, line, reason)
  const keys = lessons.map(lessonKey)
  lessons.forEach((lesson, index) => {
    // `indexOf` finds the first lesson with this key, so of two lessons called "The Nile" only the
    // second is reported.
    if (keys.indexOf(keys[index]!) < index) wrong(lesson.line, 'this name is taken; give it an id')
    for (const { value, line } of propertiesOf(lesson, 'practice')) {
      if (!sources.has(value)) wrong(line, `no topic of the outline is made of "${value}"`)
    }
    // Both properties have the same form, and a lesson can have several of each.
    const documents = ['document', 'video'].flatMap(key => propertiesOf(lesson, key))
    for (const { value, line } of documents) {
      const { path, title } = documentOf(value)
      if (!files.has(path)) wrong(line, `there is no file "${path}"`)
      if (!title) wrong(line, 'the document needs a title after its file')
    }
  })
}

/**
 * The name from which the lesson's id is made. It must not change, since learners' visits are stored
 * with the id.
 */
export const lessonKey = (lesson: Section) => propertyOf(lesson, 'id') || lesson.name

/** `file.html Its title` */
export function documentOf(value: string) {
  // "map.html A map" gives "documents/map.html" and "A map". The first blank ends the path, so
  // file names can't have one; without a blank the title is empty.
  const [file = '', ...title] = value.split(' ')
  return { path: `documents/${file}`, title: title.join(' ') }
}
