import { type Files, isRecording } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import { type CourseText, isCourse, readCourses } from './courses'
import { english, takeLanguage } from './language'
import { readNews } from './news'
import { type OutlineNode, outlineFile, parseOutline } from './outline'
import type { Section } from './pages'
import { readTopics, type TopicContent, theoryFile } from './topics'

/** What the files say. */
export interface ParsedContent {
  tabs: readonly OutlineNode[]
  /** By their sources in the outline. */
  topics: ReadonlyMap<string, TopicContent>
  courses: readonly CourseText[]
  news: readonly Section[]
  /** The id of the edition's language. */
  language: number
}

/** Reads the files, whether or not they have mistakes. */
export function parseContent(files: Files, mistakes: Mistakes): ParsedContent {
  const written = files.get(outlineFile) ?? ''
  const { languages, text } = takeLanguage(outlineFile, written, english, mistakes)
  const tabs = parseOutline(text, mistakes)
  const topics = readTopics(tabs, files, languages, mistakes)
  const courses = readCourses(files, new Set(topics.keys()), mistakes)
  const news = readNews(files, mistakes)
  warnOfFiles(files, topics, mistakes)
  return { tabs, topics, courses, news, language: languages.front }
}

/** More is a strain on learners' phones. */
const mostMegabytes = 5
/** The length of a recording with a megabyte, since it is kept as text. */
const megabyte = 1_400_000

/** Files that don't belong to a topic. */
const hasOtherUse =
  /^((pictures|sounds|speech|courses|documents)\/.+|(outline|news)\.md|(ids|vocabulary|vocabulary-hints)\.txt)$/

/** Warns of files that learners never see, and of those that are too large for them. */
function warnOfFiles(files: Files, topics: ReadonlyMap<string, TopicContent>, mistakes: Mistakes) {
  const used = new Set([...topics.keys()].flatMap(source => [source, theoryFile(source)]))
  for (const [file, text] of files) {
    const megabytes = Math.round(text.length / megabyte)
    if (megabytes > mostMegabytes && isRecording(file)) {
      mistakes.warn(file, 1, `learners download these ${megabytes} MB; make the recording smaller`)
    }
    if (file.startsWith('courses/') && !isCourse(file)) {
      mistakes.warn(file, 1, 'the name of a course has to end in ".md"')
    } else if (!hasOtherUse.test(file) && !used.has(file)) {
      mistakes.warn(file, 1, `no topic of ${outlineFile} uses this file`)
    }
  }
}
