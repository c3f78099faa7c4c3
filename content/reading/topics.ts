/*
 * Turns the sources named in the outline into questions with their languages and theory pages. A
 * source is read from its file or, if there is none, made by a generator, and both kinds then pass
 * the same checks. Problems with the outline are reported at the line of its node, those of
 * questions at their line in the source. Questions with mistakes are still returned, so callers
 * have to look at the mistakes too.
 */
import { memoised } from '../../shared/basics/likeness'
import { askForSimilar, type Files } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import { findDrawing, pictureProblem } from '../files/pictures'
import { recordingProblem } from '../files/recordings'
import { generate } from '../generators'
import { parseQuestions } from '../questions/parser'
import { type Question, withParts } from '../questions/question'
import { checkTopic } from '../questions/rules'
import { chooseWrong } from '../questions/wrong-answers'
import { type CardLanguages, english, takeLanguage } from './language'
import { checkMarkup, embedPictures } from './markup'
import { type OutlineNode, outlineFile, withAllBelow } from './outline'

/** The questions of a topic, with what else belongs to it. */
export interface TopicContent {
  questions: readonly Question[]
  languages: CardLanguages
  /** A page that explains the topic. */
  theory?: string
}

/**
 * Reads and checks the topics of the outline. Returns them by their sources, which are files of questions
 * or links such as `generated:capitals/Asia`.
 */
export function readTopics(
  tabs: readonly OutlineNode[],
  files: Files,
  usual: CardLanguages,
  mistakes: Mistakes,
): Map<string, TopicContent> {
  const topics = new Map<string, TopicContent>()
  // Tabs are among these nodes, since a tab can have a source of its own.
  for (const node of withAllBelow(tabs)) {
    const { children, name, picture, source } = node
    const wrong = (reason: string) => mistakes.add(outlineFile, node.line, reason)
    if (picture && !findDrawing(files, picture)) {
      wrong(`the picture "${picture}" is neither an emoji nor a drawing in pictures/`)
    }
    if (!source) {
      // A tab may be empty, but a folder inside one may not.
      const isEmpty = !children.length && !tabs.includes(node)
      if (isEmpty)
        wrong(`the folder "${name}" is empty; a topic needs its file: "- [Name](file.txt)"`)
    } else if (topics.has(source)) {
      // The first node with a source keeps it. Its topic stays in the map, and the file isn't read
      // again.
      wrong(`"${source}" already belongs to another topic`)
    } else if (files.has(source) && !/\.txt$/i.test(source)) {
      // Only files that exist get here. A missing "energy.doc" goes on to the last branch, which
      // reports that it isn't there.
      wrong(`"${source}" is no plain text; save its text as a .txt file`)
    } else {
      const topic = readTopic(source, files, usual, mistakes)
      // A file without questions still gives a topic, so this fails only if there is neither a
      // file nor a generator for the source.
      if (topic) topics.set(source, topic)
      else wrong(`there is no "${source}"${askForSimilar(files, source)}`)
    }
  }
  return topics
}

/** Returns nothing if there are no such questions. */
function readTopic(
  source: string,
  files: Files,
  usual: CardLanguages,
  mistakes: Mistakes,
): TopicContent | undefined {
  const text = files.get(source)
  // Compared with undefined because an empty file is an empty string, which must not be taken for
  // a missing one.
  const found =
    text === undefined ? generatedTopic(source) : parseTopic(source, text, usual, mistakes)
  if (!found) return undefined
  const { languages, questions } = found
  checkTopic(source, questions, languages.back, mistakes)
  checkMedia(source, questions, files, mistakes)
  return { questions, languages, theory: readTheory(source, files, mistakes) }
}

function parseTopic(source: string, written: string, usual: CardLanguages, mistakes: Mistakes) {
  const { languages, text } = takeLanguage(source, written, usual, mistakes)
  const questions = parseQuestions(source, text, languages.back, mistakes)
  const isList = questions.some(({ isPair }) => isPair)
  // One pair is enough to make the whole file a list, and then all its questions go through
  // chooseWrong together.
  return { languages, questions: isList ? chooseWrong(questions) : questions }
}

const generatedPrefix = 'generated:'
export const isGenerated = (source: string) => source.startsWith(generatedPrefix)

/** These take a while, and are always the same. */
const generateOnce = memoised(generate)

function generatedTopic(source: string) {
  if (!isGenerated(source)) return undefined
  // For "generated:capitals/Asia", the generator gets "capitals/Asia". The result is shared
  // between calls, so it must not be changed in place.
  const questions = generateOnce(source.slice(generatedPrefix.length))
  return questions && { languages: english, questions }
}

/** Checks that the pictures and recordings of questions can be used. */
function checkMedia(
  source: string,
  questions: readonly Question[],
  files: Files,
  mistakes: Mistakes,
) {
  // Includes the questions inside passages, which can have pictures and recordings of their own.
  for (const { picture, sounds, line } of withParts(questions)) {
    const problems = [
      picture && pictureProblem(files, picture),
      ...Object.values(sounds ?? {}).map(name => recordingProblem(files, name)),
    ]
    for (const problem of problems) if (problem) mistakes.add(source, line, problem)
  }
}

/** The page about a topic: `physics/energy.html` for `physics/energy.txt`. */
export const theoryFile = (source: string) =>
  `${source.replace(generatedPrefix, '').replace(/\.txt$/, '')}.html`

function readTheory(source: string, files: Files, mistakes: Mistakes) {
  // For "generated:capitals/Asia", this is "capitals/Asia.html", so generated topics can have a
  // page too.
  const file = theoryFile(source)
  const markup = files.get(file)
  // Theory is optional: a missing page is no mistake, and an empty one counts as missing.
  if (!markup) return undefined
  checkMarkup(file, { line: 1, markup }, files, mistakes)
  return embedPictures(markup, files)
}
