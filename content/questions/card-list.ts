import type { Mistakes } from '../files/mistakes'
import { type Block, settingIn, soundsIn } from './blocks'
import { listTypes, newQuestion, type Question } from './question'

const cardLine = /^(.*?)\s+=>\s+(.+)$/
const soundLine = /^sound\s?:\s*(.*)$/i
const idLine = /^id\s?:\s*(.+)$/i
const typeLine = new RegExp(`^type\\s?:\\s*(${[...listTypes.keys()].join('|')})$`, 'i')
const emoji = /^\p{Extended_Pictographic}\uFE0F?$/u

/** Chemical equations have the same arrow as cards, so questions with answers can contain it. */
export const isCardList = ({ lines }: Block) =>
  lines.some(line => cardLine.test(line) && !soundLine.test(line)) &&
  !lines.some(line => line.startsWith('= '))

/**
 * Reads a list of flash cards, with one card per line: `front => back`. What is set before a card is for it
 * alone; other answers and an explanation follow below.
 */
export function parseCards(file: string, { line, lines }: Block, mistakes: Mistakes): Question[] {
  const cards: Question[] = []
  const type = typeLine.exec(lines[0]!)?.[1]?.toLowerCase()
  const games = listTypes.get(type ?? '')
  /** What is set for the next card. */
  let next: Pick<Question, 'givenId' | 'sounds'> = {}
  lines.forEach((content, index) => {
    if (type && !index) return
    const [, sound] = soundLine.exec(content) ?? []
    const [, front = '', answer] = cardLine.exec(content) ?? []
    const [, givenId] = idLine.exec(content) ?? []
    if (sound !== undefined) next.sounds = soundsIn(sound)
    else if (answer) {
      const asked = emoji.test(front) ? { picture: front } : { text: front }
      const more = { answers: [answer], games, line: line + index, ...next }
      cards.push(newQuestion(next.givenId ?? front, { ...asked, ...more }))
      next = {}
    } else if (givenId) next.givenId = givenId
    else {
      const problem = readBelow(content, cards.at(-1))
      if (problem) mistakes.add(file, line + index, problem)
    }
  })
  return cards
}

/** Adds a line below a card to it. Returns what is wrong with the line. */
function readBelow(line: string, card: Question | undefined) {
  const [sign, text] = [line.slice(0, 2), line.slice(2)]
  if (card && sign === '~ ') {
    card.variants = [...(card.variants ?? []), text]
  } else if (card && sign === '- ') {
    const [answer = ''] = card.answers
    const wrong = text.split(' / ')
    card.wrong.push(...wrong)
    card.isPair = true
    if (wrong.includes(answer)) return `"${answer}" is both right and wrong`
  } else if (card && sign === '! ' && !card.explanation) {
    card.explanation = text
  } else {
    return notInList(line)
  }
  return undefined
}

function notInList(line: string) {
  const { name, value } = settingIn(line)
  if (!name) return 'a list of cards needs "front => back" in each line'
  return name === 'type'
    ? `unknown type "${value}" of cards; known are ${[...listTypes.keys()].join(', ')}`
    : `"${name}:" needs a question with "= " in place of "=>"`
}
