import type { Files } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import { findPicture, pictureProblem } from '../files/pictures'
import { flatFormula } from '../questions/rules'
import { languageOf } from './language'
import { factOf, factsOf, parsePage, type Section } from './pages'

export interface Course {
  /** The name of its file. */
  file: string
  about: Section
  lessons: readonly Section[]
}

/** The members of a course that learners can only join with its teacher's consent. */
const approved = 'approved'
export const isOpenToAll = ({ about }: Course) => factOf(about, 'members') !== approved

const newsFile = 'news.md'
export const isCourse = (file: string) => /^courses\/.+\.md$/.test(file)

/** Reads and checks the courses and news. `sources` are the topics that lessons can refer to. */
export function readCourses(files: Files, sources: ReadonlySet<string>, mistakes: Mistakes) {
  const courses = [...files.keys()].filter(isCourse).flatMap(file => {
    const known = [
      'members',
      'category',
      'picture',
      'teacher',
      'summary',
      'language',
      'practice',
      'document',
      'video',
      'id',
    ]
    const [about, ...lessons] = parsePage(file, files.get(file)!, known, mistakes)
    if (!about) return []
    const wrong = (line: number, reason: string) => mistakes.add(file, line, reason)
    for (const key of ['category', 'picture', 'teacher', 'summary']) {
      if (!factOf(about, key)) wrong(about.line, `a course needs a line "${key}: …"`)
    }
    const language = factOf(about, 'language')
    if (language && !languageOf(language)) wrong(about.line, `unknown language "${language}"`)
    const members = factOf(about, 'members')
    if (members && members !== approved) {
      wrong(
        about.line,
        `"members: ${approved}" is the only kind; without it, all learners can join`,
      )
    }
    if (about.depth !== 1 || lessons.some(({ depth }) => depth !== 2)) {
      wrong(about.line, 'a file has one course "# …", and lessons "## …"')
    }
    if (!lessons.length) wrong(about.line, 'a course without lessons')
    const ids = lessons.map(lessonKey)
    lessons.forEach((lesson, index) => {
      if (ids.indexOf(ids[index]!) < index) wrong(lesson.line, 'this name is taken; give it an id')
      for (const { value, line } of factsOf(lesson, 'practice')) {
        if (!sources.has(value)) wrong(line, `no topic of the outline is made of "${value}"`)
      }
      for (const { value, line } of [...factsOf(lesson, 'document'), ...factsOf(lesson, 'video')]) {
        const { path, title } = documentOf(value)
        if (!files.has(path)) wrong(line, `there is no file "${path}"`)
        if (!title) wrong(line, 'the document needs a title after its file')
      }
    })
    checkSections(file, [about, ...lessons], files, mistakes)
    return { file, about, lessons }
  })

  const news = parsePage(newsFile, files.get(newsFile) ?? '', ['date', 'picture'], mistakes)
  for (const article of news) {
    if (Number.isNaN(dateOf(article))) {
      mistakes.add(newsFile, article.line, 'an article needs a line "date: 2026-01-31"')
    }
  }
  checkSections(newsFile, news, files, mistakes)
  return { courses, news }
}

/**
 * The name from which the lesson's id is made. It must not change, since learners' visits are stored
 * with the id.
 */
export const lessonKey = (lesson: Section) => factOf(lesson, 'id') || lesson.name

/** Articles are dated 8:00 UTC. */
export const dateOf = (article: Section) => Date.parse(`${factOf(article, 'date')}T08:00Z`)

/** `file.html Its title` */
export function documentOf(value: string) {
  const [file = '', ...title] = value.split(' ')
  return { path: `documents/${file}`, title: title.join(' ') }
}

const source = /(<img [^>]*src=")([^"]+)/g

/** Includes the pictures in the HTML, so that they are visible offline. */
export const withPictures = (markup: string, files: Files) =>
  markup.replace(source, (_match, before, name) => before + findPicture(files, name))

function checkSections(
  file: string,
  sections: readonly Section[],
  files: Files,
  mistakes: Mistakes,
) {
  for (const section of sections) {
    for (const { value } of factsOf(section, 'picture')) {
      const problem = pictureProblem(files, value)
      if (problem) mistakes.add(file, section.line, problem)
    }
    checkMarkup(file, section, files, mistakes)
  }
}

/** Checks the pictures and formulas in HTML. */
export function checkMarkup(
  file: string,
  { line, markup }: Pick<Section, 'line' | 'markup'>,
  files: Files,
  mistakes: Mistakes,
) {
  const pictures = [...markup.matchAll(source)].map(([, , name = '']) =>
    pictureProblem(files, name),
  )
  const formulas = [...markup.matchAll(/\$[^$]+\$/g)].map(([formula]) => flatFormula(formula))
  for (const problem of [...pictures, ...formulas]) if (problem) mistakes.add(file, line, problem)
}
