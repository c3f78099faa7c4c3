import { groupBy } from '../../shared/basics/group'
import type { Id } from '../../shared/records/fields'
import { askForSimilar, type Files, fileProblem, isRecording } from '../files/files'
import { Mistakes } from '../files/mistakes'
import { findDrawing, pictureProblem } from '../files/pictures'
import { soundProblem } from '../files/sounds'
import { generate } from '../generators'
import { type Entry, idFile, readIds, writeIds } from '../ids/id-list'
import { idOf, keepIds } from '../ids/keep-ids'
import { parseQuestions } from '../questions/parser'
import type { Question } from '../questions/question'
import { checkTopic, findDoubles } from '../questions/rules'
import { chooseWrong } from '../questions/wrong-answers'
import { type Course, checkMarkup, isCourse, readCourses, withPictures } from './courses'
import { itemsOf } from './items'
import { english, type Spoken, takeLanguage } from './language'
import { type Node, parseOutline, withAllBelow } from './outline'
import type { Section } from './pages'
import { checkRecordings } from './speech'

/** More is a strain on learners' phones. */
const mostMegabytes = 5

/** More deleted questions of a topic are only counted. */
const mostNamed = 5
/** More happen only if somebody replaces all of the content. */
const mostCounted = 300

const outlineFile = 'outline.md'
/** Files that don't belong to a topic. */
const hasOtherUse =
  /^((pictures|sounds|speech|courses|documents)\/.+|(outline|news)\.md|(ids|vocabulary|vocabulary-hints)\.txt)$/

export interface Content {
  tabs: readonly Node[]
  /** The questions of each topic, by source file. */
  questions: ReadonlyMap<string, readonly Question[]>
  /** The theory pages, by source file of their topic. */
  theory: ReadonlyMap<string, string>
  courses: readonly Course[]
  news: readonly Section[]
  /** The id of the edition's language. */
  language: number
  /** The languages of written questions, by source file. Generated ones are in English. */
  spoken: ReadonlyMap<string, Spoken>
  /** The id for a name; see `items.ts`. */
  idOf: (name: string) => Id
  /** The new list of ids, for the file beside the content. */
  ids: string
  /** What isn't wrong but should be looked at, with file and line. */
  warnings: readonly string[]
}

/** Reads and checks all source files. Throws a `SourceError` that lists every mistake. */
export function readContent(files: Files): Content {
  const mistakes = new Mistakes()
  for (const [file, text] of files) {
    const problem = fileProblem(file, text)
    if (problem) mistakes.add(file, problem.line, problem.reason)
  }
  if (!files.get(outlineFile)?.trim()) {
    mistakes.add(outlineFile, 1, 'this file is missing or empty; it lists all topics')
  }
  mistakes.throwIfAny()
  const content = parseContent(files, mistakes)
  mistakes.throwIfAny()
  const { ids, entries, lost } = keepIds(itemsOf(content), readIds(files.get(idFile) ?? ''))
  const list = writeIds(entries)
  warnOfLost(lost, entries, list.split('\n'), mistakes)
  checkRecordings(content, files, mistakes)
  const { warnings } = mistakes
  return { ...content, ids: list, idOf: name => ids.get(name) ?? idOf(name), warnings }
}

/** Tells which questions are gone. If these are many, as from a deleted file, it only tells how many. */
function warnOfLost(
  lost: readonly Entry[],
  entries: readonly Entry[],
  lines: readonly string[],
  mistakes: Mistakes,
) {
  const isLost = new Set(lost.map(({ id }) => id))
  const whole = lost.filter(({ parentId = '' }) => !isLost.has(parentId))
  if (whole.length > mostCounted) {
    const line = lines.findIndex(each => each.startsWith('- ')) + 1
    mistakes.warn(
      idFile,
      line,
      `${whole.length} questions are gone, with all that learners did there`,
    )
    return
  }
  for (const [parentId, gone] of groupBy(whole, each => each.parentId)) {
    const parent = entries.find(({ id }) => id === parentId)
    const file = parent?.text.slice(1, -1)
    const isMany = gone.length > mostNamed || parent?.isGone
    for (const { id, text } of isMany ? gone.slice(0, 1) : gone) {
      const line = lines.findIndex(each => each.includes(id)) + 1
      const what = isMany ? `${gone.length} questions of ${file} are` : `"${text}" is`
      const advice = isMany ? '' : `; if you have only reworded it, put "id: ${id}" before it`
      mistakes.warn(idFile, line, `${what} gone, with all that learners did there${advice}`)
    }
  }
}

/** Reads the files, whether or not they have mistakes. */
export function parseContent(files: Files, mistakes: Mistakes) {
  const outline = takeLanguage(outlineFile, files.get(outlineFile) ?? '', english, mistakes)
  const tabs = parseOutline(outlineFile, outline.text, mistakes)
  const spoken = new Map<string, Spoken>()
  const questions = new Map<string, readonly Question[]>()
  const theory = new Map<string, string>()

  const nodes = tabs.flatMap(withAllBelow)
  for (const siblings of [tabs, ...nodes.map(({ children }) => children)]) {
    const folders = siblings.filter(({ source }) => !source)
    for (const [{ line, name }, earlier] of findDoubles(folders, each => each.name)) {
      const problem = `"${name}" is already in line ${earlier.line}; put all its topics there`
      mistakes.add(outlineFile, line, problem)
    }
  }
  for (const { name, line, source, children, picture } of nodes) {
    if (picture && !findDrawing(files, picture)) {
      const problem = `the picture "${picture}" is neither an emoji nor a drawing in pictures/`
      mistakes.add(outlineFile, line, problem)
    }
    if (!source) {
      const isTab = tabs.some(tab => tab.line === line)
      if (!children.length && !isTab) {
        const problem = `the folder "${name}" is empty; a topic needs its file: "- [Name](file.txt)"`
        mistakes.add(outlineFile, line, problem)
      }
      continue
    }
    if (questions.has(source)) {
      mistakes.add(outlineFile, line, `"${source}" already belongs to another topic`)
      continue
    }
    if (files.has(source) && !/\.txt$/i.test(source)) {
      mistakes.add(outlineFile, line, `"${source}" is no plain text; save its text as a .txt file`)
      continue
    }
    const topic = takeLanguage(source, files.get(source) ?? '', outline.spoken, mistakes)
    const found = files.has(source)
      ? parseTopic(source, topic.text, topic.spoken.back, mistakes)
      : generatedQuestions(source)
    if (!found) {
      const question = askForSimilar(files, source)
      mistakes.add(outlineFile, line, `there is no "${source}"${question}`)
      continue
    }
    checkTopic(source, found, topic.spoken.back, mistakes)
    checkFiles(source, found, files, mistakes)
    questions.set(source, found)
    if (files.has(source)) spoken.set(source, topic.spoken)
    const page = files.get(theoryFile(source))
    if (!page) continue
    checkMarkup(theoryFile(source), { line: 1, markup: page }, files, mistakes)
    theory.set(source, withPictures(page, files))
  }

  const { courses, news } = readCourses(files, new Set(questions.keys()), mistakes)

  const used = new Set([...questions.keys()].flatMap(source => [source, theoryFile(source)]))
  for (const [file, text] of files) {
    const megabytes = Math.round(text.length / 1_400_000)
    if (megabytes > mostMegabytes && isRecording(file)) {
      mistakes.warn(file, 1, `learners download these ${megabytes} MB; make the recording smaller`)
    }
    if (file.startsWith('courses/') && !isCourse(file)) {
      mistakes.warn(file, 1, 'the name of a course has to end in ".md"')
    } else if (!hasOtherUse.test(file) && !used.has(file)) {
      mistakes.warn(file, 1, `no topic of ${outlineFile} uses this file`)
    }
  }
  const { front: language } = outline.spoken
  return { tabs, questions, theory, courses, news, language, spoken }
}

const generatedPrefix = 'generated:'
/** These take a while, and are always the same. */
const generated = new Map<string, Question[] | undefined>()

function generatedQuestions(source: string) {
  if (!source.startsWith(generatedPrefix)) return undefined
  if (!generated.has(source)) generated.set(source, generate(source.slice(generatedPrefix.length)))
  return generated.get(source)
}

function parseTopic(source: string, text: string, language: number, mistakes: Mistakes) {
  const questions = parseQuestions(source, text, language, mistakes)
  const isList = questions.some(({ isPair }) => isPair)
  return isList ? chooseWrong(questions) : questions
}

const baseOf = (source: string) => source.replace(generatedPrefix, '').replace(/\.txt$/, '')
/** The theory file that belongs to a file of questions: `physics/energy.html` for `physics/energy.txt`. */
export const theoryFile = (source: string) => `${baseOf(source)}.html`

/** Checks that the pictures and recordings of questions can be used. */
function checkFiles(
  source: string,
  questions: readonly Question[],
  files: Files,
  mistakes: Mistakes,
) {
  for (const { picture, sounds, line } of questions.flatMap(each => [each, ...each.parts])) {
    const problems = [
      picture && pictureProblem(files, picture),
      ...Object.values(sounds ?? {}).map(name => soundProblem(files, name)),
    ]
    for (const problem of problems) if (problem) mistakes.add(source, line, problem)
  }
}
