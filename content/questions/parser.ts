import { groupBy } from '../../shared/basics/group'
import { GameType } from '../../shared/records/codes'
import { isMelody } from '../files/melody'
import type { Mistakes } from '../files/mistakes'
import {
  canBeTyped,
  cardTypes,
  hasChoices,
  listTypes,
  type Question,
  question,
  type SpecialType,
} from './question'

const settings = ['type', 'id', 'picture', 'notes', 'sound', 'hear']
/** Some programs write the first letter of a line as a capital. */
const settingLine = new RegExp(`^(${settings.join('|')})\\s?[:：]\\s*(.+)$`, 'i')
const unknownSetting = /^([a-z]+): /
const cardLine = /^(.*?)\s+=>\s+(.+)$/
/** Recordings for the question, the answer or both: `sound: hot.mp3 => chaud.mp3`. */
const soundLine = /^sound\s?:\s*(.*?)(?:\s*=>\s*(.+))?$/i
const idLine = /^id\s?:\s*(.+)$/i
const listLine = new RegExp(`^type\\s?:\\s*(${[...listTypes.keys()].join('|')})$`, 'i')
/** A line at the start of a file: all answers are read aloud. */
const heardAnswers = /^answers\s?:\s*heard$/i
const emoji = /^\p{Extended_Pictographic}\uFE0F?$/u

interface Block {
  line: number
  lines: string[]
}

/** Reads a file of questions, with answers in this language. `README.md` describes the format. */
export function parseQuestions(
  file: string,
  source: string,
  language: number,
  mistakes: Mistakes,
): Question[] {
  const questions: Question[] = []
  let passage: Question | undefined
  const [first, ...others] = blocksOf(source)
  const hearsAnswers = heardAnswers.test(first?.lines.join() ?? '')
  for (const block of hearsAnswers ? others : first ? [first, ...others] : []) {
    if (isCardList(block)) {
      questions.push(...parseCards(file, block, mistakes))
      continue
    }
    const parsed = { ...parseBlock(file, block, mistakes), ...(hearsAnswers && { hearsAnswers }) }
    if (passage && !parsed.type) {
      passage.parts.push(parsed)
    } else {
      questions.push(parsed)
      passage = parsed.type === 'passage' ? parsed : undefined
    }
  }
  for (const list of [questions, ...questions.map(({ parts }) => parts)]) giveKeys(list)
  // Borrowed answers would stand out among questions with choices of their own.
  for (const each of questions.some(hasChoices) ? questions : []) {
    const [answer = '', ...others] = each.type || each.wrong.length ? [] : each.answers
    if (!others.length && canBeTyped(answer, language)) each.games ??= [GameType.spelling]
  }
  return questions
}

/** Chemical equations have the same arrow as cards, so questions with answers can contain it. */
const isCardList = ({ lines }: Block) =>
  lines.some(line => cardLine.test(line) && !soundLine.test(line)) &&
  !lines.some(line => line.startsWith('= '))

/** Many questions can have the same text, such as "What does this sign mean?". */
function giveKeys(questions: readonly Question[]) {
  for (const [key, same] of groupBy(questions, each => each.key)) {
    for (const each of same.length > 1 ? same : []) {
      // The games use the answers of cards without choices for each other, so their texts must differ.
      const answers = hasChoices(each) ? each.answers : []
      if (!each.givenId) each.key = [key, each.picture, ...answers].filter(Boolean).join(' ')
    }
  }
}

/**
 * The sign of an answer or explanation. Other programs put tabs or wide blanks after it, and invisible marks
 * before it where text runs from right to left. Chinese keyboards have wide signs.
 */
const signPart = /^[\u200E\u200F\u202A-\u202E\u2066-\u2069]*([-=!~－＝！～])(\s+|$)/

const comment = /^#+(\s|$)/

/** Splits a file at empty lines, without its comments. */
function blocksOf(source: string): Block[] {
  const blocks: Block[] = []
  let open: Block | undefined
  source.split(/\r?\n/).forEach((raw, index) => {
    const line = raw.trim().replace(signPart, (_, sign) => `${sign.normalize('NFKC')} `)
    if (comment.test(line)) return
    if (!line) {
      open = undefined
      return
    }
    if (!open) {
      open = { line: index + 1, lines: [] }
      blocks.push(open)
    }
    open.lines.push(line)
  })
  return blocks
}

/**
 * Reads a list of flash cards, with one card per line: `front => back`. For sentences, other accepted
 * word orders follow below.
 */
function parseCards(file: string, { line, lines }: Block, mistakes: Mistakes): Question[] {
  const cards: Question[] = []
  const type = listLine.exec(lines[0]!)?.[1]?.toLowerCase()
  const games = listTypes.get(type ?? '')
  let id: string | undefined
  let sounds: Question['sounds']
  lines.forEach((content, index) => {
    if (soundLine.test(content)) {
      sounds = soundsIn(content)
      return
    }
    const card = cardLine.exec(content)
    const last = cards.at(-1)
    if (card) {
      const [, front = '', answer = ''] = card
      const asked = emoji.test(front) ? { picture: front } : { text: front }
      const place = { line: line + index, games, givenId: id, ...(sounds && { sounds }) }
      cards.push(question(id ?? front, { ...asked, answers: [answer], ...place }))
      id = undefined
      sounds = undefined
    } else if (type && !index) {
      // The type of the list; see `listTypes`.
    } else if (idLine.test(content)) {
      id = idLine.exec(content)![1]
    } else if (last && content.startsWith('~ ')) {
      last.variants = [...(last.variants ?? []), content.slice(2)]
    } else if (last && content.startsWith('- ')) {
      const wrong = content.slice(2).split(' / ')
      if (wrong.includes(last.answers[0]!)) {
        mistakes.add(file, line + index, `"${last.answers[0]}" is both right and wrong`)
      }
      last.wrong.push(...wrong)
      last.isPair = true
    } else if (last && !last.explanation && content.startsWith('! ')) {
      last.explanation = content.slice(2)
    } else {
      const [, setting = '', value] = settingLine.exec(content) ?? []
      const problem =
        setting.toLowerCase() === 'type'
          ? `unknown type "${value}" of cards; known are ${[...listTypes.keys()].join(', ')}`
          : setting
            ? `"${setting}:" needs a question with "= " in place of "=>"`
            : 'a list of cards needs "front => back" in each line'
      mistakes.add(file, line + index, problem)
    }
  })
  return cards
}

function soundsIn(line: string) {
  const [, front, back] = soundLine.exec(line) ?? []
  return { ...(front && { front }), ...(back && { back }) }
}

/** Finds lines of the question text that were probably meant to be something else. */
function lookalike(line: string) {
  const [, setting] = settingLine.exec(line) ?? []
  if (setting) return `"${setting}:" belongs before the question`
  if (/^[‐‑‒–—―−•·*]\s/.test(line)) return 'begin wrong answers with a short dash and a blank: "- "'
  const [sign] = /^[-=!~](?=[\p{L}\d])/u.exec(line) ?? []
  return sign && `a blank is missing after "${sign}"`
}

function parseBlock(file: string, { line, lines }: Block, mistakes: Mistakes): Question {
  const texts: string[] = []
  const heard: string[] = []
  const made = question('', { line })
  let id: string | undefined

  lines.forEach((content, index) => {
    const at = line + index
    const [, given = '', value = ''] = settingLine.exec(content) ?? []
    const name = given.toLowerCase()
    const type = value.toLowerCase()
    const [, unknown] = (!name && unknownSetting.exec(content)) || []
    const answered = made.answers.length + made.wrong.length > 0
    if (unknown && !texts.length) {
      const advice = 'begin the line with a capital letter if it belongs to the question'
      const known = settings.join(', ')
      mistakes.add(file, at, `unknown setting "${unknown}"; known are ${known}; ${advice}`)
      texts.push(content)
    } else if (name && !texts.length) {
      if (name === 'type' && listTypes.has(type)) {
        mistakes.add(file, at, `"type: ${type}" needs cards: "front => back" in each line`)
      } else if (name === 'type' && !(type in cardTypes)) {
        mistakes.add(
          file,
          at,
          `unknown type "${value}"; known are ${Object.keys(cardTypes).join(', ')}`,
        )
      } else if (name === 'type') made.type = type as SpecialType
      else if (name === 'id') id = value
      else if (name === 'picture') made.picture = value
      else if (name === 'hear') heard.push(value)
      else if (name === 'sound') made.sounds = soundsIn(`sound: ${value}`)
      else if (isMelody(value)) made.notes = value
      else mistakes.add(file, at, `"${value}" are no notes like C4 F#4, or C4+E4 for two at once`)
    } else if (content.startsWith('~ ')) {
      made.variants = [...(made.variants ?? []), content.slice(2)]
    } else if (content.startsWith('= ')) made.answers.push(content.slice(2).trim())
    else if (content.startsWith('- ')) made.wrong.push(content.slice(2).trim())
    else if (content.startsWith('! ')) {
      if (made.explanation) mistakes.add(file, at, 'a question has one explanation, in one line')
      made.explanation = content.slice(2).trim()
    } else if (answered || made.explanation) {
      const problem = lookalike(content)
      const missing = 'text after the answers; is an empty line, "= ", "- " or "! " missing?'
      mistakes.add(file, at, problem || missing)
    } else {
      // Passages can have lines such as "– Yes." or "Notes: …".
      const isMeant = !texts.length || (made.type && !/^(id|picture|sound): /.test(content))
      const problem = !isMeant && lookalike(content)
      if (problem) mistakes.add(file, at, problem)
      texts.push(content)
    }
  })

  if (made.sounds?.front && (made.notes || heard.length)) {
    mistakes.add(file, line, 'a question is heard in one way: a sound, notes or a text')
  }
  if (heard.length && texts.length) {
    mistakes.add(file, line, 'a text that is heard and another one to read; one of them has to go')
  }
  made.isHeard = heard.length > 0
  made.givenId = id
  made.text = [...heard, ...texts].join('\n')
  // What is heard is part of the key, since questions can have the same text.
  const sound = made.notes ?? made.sounds?.front
  made.key = id ?? [made.text || made.picture, sound].filter(Boolean).join(' ')
  return made
}
