/*
 * Asks for the words of a sentence in the right order. make gets the sentence from sentenceOf,
 * splits it at the blanks and mixes the words; responses are positions in that mixed list, and
 * judge turns them back into text to compare it with the accepted sentences. In a challenge the
 * response travels as text, and positionsIn finds the positions again.
 */
import { randomInt, shuffled } from '../../basics/random'
import { GameType } from '../../records/codes'
import type { QuestionData } from '../parts/question'
import { explainSides, frontOf, isWord, sideOf } from '../parts/sides'
import { wordsOf } from '../parts/typed'
import type { Kind } from './kind'
import { hasSentence, sentenceOf } from './sentence'

export interface OrderQuestion extends QuestionData {
  kind: 'order'
  /**
   * In the order in which they are shown. Responses point into this list, so it must stay as it is
   * once the question is asked.
   */
  words: readonly string[]
  /** The sentence, followed by other accepted word orders. */
  sentences: readonly [string, ...string[]]
}

/** The words of a sentence to be put in order. The response lists their positions. */
export const order: Kind<OrderQuestion, readonly number[]> = {
  label: 'gameOrder',
  gameType: GameType.order,
  inTime: [3, 5],
  inChallenge: {
    write: ({ words }, positions) => ({
      index: positions.at(-1) ?? 0,
      text: positions.map(position => words[position]).join(' '),
    }),
    read: ({ words }, { text }) => (text === undefined ? undefined : positionsIn(text, words)),
  },
  goesOn: false,
  repeats: true,
  owns: () => false,

  make(card, { random }) {
    if (isWord(card) || card.multiChoices.length || card.backText.includes('/')) return undefined
    if (!hasSentence(card)) return undefined
    const sentence = sentenceOf(card)
    // Splitting at single blanks is enough, as sentenceOf leaves no others. The count is checked
    // again because text in brackets is gone by now.
    const words = sentence.split(' ')
    if (words.length < 3) return undefined
    // Each line of the code field is one more accepted order; empty lines are dropped.
    const others = card.code.split('\n').filter(Boolean)
    return {
      kind: 'order',
      card,
      gameType: GameType.order,
      words: mixed(words, random),
      sentences: [sentence, ...others],
    }
  },

  judge({ card, sentences, words }, positions) {
    if (positions.length < words.length) return undefined
    // Texts are compared instead of positions, so two equal words can change places.
    const given = wordsOf(positions.map(position => words[position]).join(' '))
    const right = sentences.some(sentence => wordsOf(sentence) === given)
    return { right, results: [{ card, right, skill: '0' }] }
  },

  explain({ card, sentences }) {
    const front = { ...frontOf(card), text: '' }
    const told = explainSides(card, front, [{ ...sideOf(sentences[0]), hint: card.backHint }])
    return { ...told, words: [] }
  },
}

/** Finds the words in the order in which the text has them. */
function positionsIn(text: string, words: readonly string[]): number[] {
  const found: number[] = []
  for (let rest = `${text} `; rest; ) {
    const next = words.findIndex((word, at) => rest.startsWith(`${word} `) && !found.includes(at))
    if (next < 0) return found
    found.push(next)
    rest = rest.slice(words[next]!.length + 1)
  }
  return found
}

/** Shuffles the words, but never into the right order. */
function mixed(words: readonly string[], random?: () => number): string[] {
  const result = shuffled(words, random)
  if (result.some((word, index) => word !== words[index])) return result
  const shift = 1 + randomInt(words.length - 1, random)
  return [...words.slice(shift), ...words.slice(0, shift)]
}
