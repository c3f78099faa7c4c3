import { isMelody } from '../files/melody'
import type { Mistakes } from '../files/mistakes'
import { type Block, type Setting, settingIn, settings, soundsIn } from './blocks'
import { cardTypes, listTypes, newQuestion, type Question, type SpecialType } from './question'

/** A question while its lines are read. */
interface Draft {
  question: Question
  /** The lines of its text, and those that are heard instead. */
  texts: string[]
  heard: string[]
}

/** Reads a question: what is set for it, its text, and then its answers and explanation. */
export function parseQuestion(file: string, { line, lines }: Block, mistakes: Mistakes): Question {
  const draft: Draft = { question: newQuestion('', { line }), texts: [], heard: [] }
  lines.forEach((content, index) => {
    const problem = readLine(content, draft)
    if (problem) mistakes.add(file, line + index, problem)
  })
  for (const problem of contradictionsIn(draft)) mistakes.add(file, line, problem)
  return finish(draft)
}

/** Adds a line to the draft. Returns what is wrong with the line, as do the functions below. */
function readLine(line: string, draft: Draft): string | undefined {
  const { question, texts } = draft
  if (!texts.length) {
    const { name, value } = settingIn(line)
    if (name) return readSetting(name, value, draft)
    const [, unknown] = /^([a-z]+): /.exec(line) ?? []
    if (unknown) {
      texts.push(line)
      const advice = 'begin the line with a capital letter if it belongs to the question'
      return `unknown setting "${unknown}"; known are ${settings.join(', ')}; ${advice}`
    }
  }
  const [sign, text] = [line.slice(0, 2), line.slice(2)]
  if (sign === '~ ') question.variants = [...(question.variants ?? []), text]
  else if (sign === '= ') question.answers.push(text)
  else if (sign === '- ') question.wrong.push(text)
  else if (sign === '! ') {
    const isSecond = Boolean(question.explanation)
    question.explanation = text
    if (isSecond) return 'a question has one explanation, in one line'
  } else return readText(line, draft)
  return undefined
}

function readSetting(name: Setting, value: string, { heard, question }: Draft) {
  if (name === 'type') return readType(value, question)
  if (name === 'notes' && !isMelody(value)) {
    return `"${value}" are no notes like C4 F#4, or C4+E4 for two at once`
  }
  if (name === 'notes') question.notes = value
  else if (name === 'id') question.givenId = value
  else if (name === 'picture') question.picture = value
  else if (name === 'sound') question.sounds = soundsIn(value)
  else if (name === 'hear') heard.push(value)
  else return name satisfies never
  return undefined
}

function readType(value: string, question: Question) {
  const type = value.toLowerCase()
  if (listTypes.has(type)) return `"type: ${type}" needs cards: "front => back" in each line`
  if (!(type in cardTypes)) {
    return `unknown type "${value}"; known are ${Object.keys(cardTypes).join(', ')}`
  }
  question.type = type as SpecialType
  return undefined
}

function readText(line: string, { question, texts }: Draft) {
  const { answers, explanation, type, wrong } = question
  if (answers.length || wrong.length || explanation) {
    const missing = 'text after the answers; is an empty line, "= ", "- " or "! " missing?'
    return lookalike(line) || missing
  }
  // Passages can have lines such as "– Yes." or "Notes: …".
  const isMeant = !texts.length || (type && !/^(id|picture|sound): /.test(line))
  texts.push(line)
  return isMeant ? undefined : lookalike(line)
}

/** Finds lines of the question text that were probably meant to be something else. */
function lookalike(line: string) {
  const { name } = settingIn(line)
  if (name) return `"${name}:" belongs before the question`
  if (/^[‐‑‒–—―−•·*]\s/.test(line)) return 'begin wrong answers with a short dash and a blank: "- "'
  const [sign] = /^[-=!~](?=[\p{L}\d])/u.exec(line) ?? []
  return sign && `a blank is missing after "${sign}"`
}

function contradictionsIn({ heard, question: { notes, sounds }, texts }: Draft) {
  const found: string[] = []
  if (sounds?.front && (notes || heard.length)) {
    found.push('a question is heard in one way: a sound, notes or a text')
  }
  if (heard.length && texts.length) {
    found.push('a text that is heard and another one to read; one of them has to go')
  }
  return found
}

function finish({ heard, question, texts }: Draft): Question {
  const text = [...heard, ...texts].join('\n')
  const { givenId, notes, picture, sounds } = question
  // What is heard is part of the key, since questions can have the same text.
  const key = [text || picture, notes ?? sounds?.front].filter(Boolean).join(' ')
  return { ...question, text, key: givenId ?? key, isHeard: heard.length > 0 }
}
