import { groupBy } from '../../shared/basics/group'
import { isMath } from '../../shared/basics/is-math'
import { toMarkup } from '../../shared/learning/card-texts'
import { speechPath } from '../../shared/learning/speech'
import { LanguageId, TopicType } from '../../shared/records/codes'
import { bytesOf, type Files } from '../files/files'
import type { Mistakes } from '../files/mistakes'
import type { Recording } from '../files/recordings'
import { withLetters } from '../questions/heard-answers'
import { hasChoices, type Question } from '../questions/question'
import { englishWords, readVocabulary, wordFile } from '../words/vocabulary'
import { withAllBelow } from './outline'
import type { ParsedContent } from './parse-content'

/** An English text that learners hear. It has a recording for devices without an English voice. */
export interface Speech {
  text: string
  file: string
  line: number
}

/** In these tabs, learners also hear the words of cards. */
const teachEnglish: readonly number[] = [TopicType.grammar, TopicType.package]

/** The texts that are heard in each topic, by its source. */
export function topicSpeech({ tabs, topics }: ParsedContent): Map<string, Speech[]> {
  const lessons = withAllBelow(tabs.filter(({ type }) => teachEnglish.includes(type)))
  const inLessons = new Set(lessons.map(({ source }) => source))
  const found = new Map<string, Speech[]>()
  for (const [file, { languages, questions }] of topics) {
    const { front, back } = languages
    const textsOf = (each: Question) => {
      const isCard = inLessons.has(file) && !each.type && !hasChoices(each)
      return [
        ...(front === LanguageId.english && (each.isHeard || isCard) ? [each.text] : []),
        ...(back === LanguageId.english && isCard ? each.answers : []),
      ]
    }
    const speech = withLetters(questions).flatMap(each =>
      textsOf(each)
        .filter(isSpoken)
        .map(text => ({ text, file, line: each.line })),
    )
    if (speech.length) found.set(file, speech)
  }
  return found
}

const isSpoken = (text: string) => /[a-z\d]/i.test(text) && !text.includes('___') && !isMath(text)

/** The path of the recording, both in the source folder and in the app. */
const pathOf = (text: string) => speechPath(toMarkup(text))

/** The recordings of the texts, as far as there are any. */
export const speechRecordings = (files: Files, texts: readonly string[]) =>
  texts.flatMap((text): Recording[] => {
    const path = pathOf(text)
    const address = files.get(path)
    return address ? [{ path, load: () => bytesOf(address) }] : []
  })

/** All texts that need a recording, by its path. */
export function speechByPath(content: ParsedContent, files: Files): Map<string, Speech> {
  const words = files.has(wordFile) ? englishWords(readVocabulary(files)) : []
  const speech = [
    ...[...topicSpeech(content).values()].flat(),
    ...words.flatMap(({ word, example, line }) =>
      [word, example].map(text => ({ text, file: wordFile, line })),
    ),
  ]
  return new Map(speech.map(each => [pathOf(each.text), each]))
}

/** The recordings of texts that are gone. */
export const unusedSpeech = (files: Files, speech: ReadonlyMap<string, Speech>) =>
  [...files.keys()].filter(path => path.startsWith('speech/') && !speech.has(path))

const advice = 'run "npx tsx content/record.ts", and commit what it changes'

export function checkRecordings(content: ParsedContent, files: Files, mistakes: Mistakes) {
  const speech = speechByPath(content, files)
  const missing = [...speech].filter(([path]) => !files.has(path)).map(([, each]) => each)
  for (const [file, texts] of groupBy(missing, each => each.file)) {
    const { line, text } = texts[0]!
    const named = `"${text.split('\n')[0]}"`
    const what = texts.length > 1 ? `${texts.length} texts, such as ${named}, have` : `${named} has`
    mistakes.warn(file, line, `${what} no recording; ${advice}`)
  }
  const unused = unusedSpeech(files, speech)
  if (unused.length) {
    const what = `recordings whose text is gone: ${unused.length}`
    mistakes.warn(unused[0]!, 1, `${what}; ${advice}`)
  }
}
