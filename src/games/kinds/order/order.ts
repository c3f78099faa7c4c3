/*
 * Makes, judges and explains questions about sentences whose words have been mixed. `make` turns a
 * card into the mixed words and the accepted sentences, or refuses it. A response is a list of
 * positions in the mixed `words`, so `judge` only works with the very order that `make` stored.
 * `explain` shows the first accepted sentence as the solution.
 */
import { randomInt, shuffled } from '../../../model/basics/random'
import { GameType } from '../../../model/records/codes'
import type { QuestionData } from '../../engine/question'
import { explainSides, frontOf, isWord, sideOf } from '../../engine/sides'
import { wordsOf } from '../../engine/typed'
import type { Kind } from '../kind'
import { hasSentence, sentenceOf } from './sentence'

export interface OrderQuestion extends QuestionData {
  kind: 'order'
  words: readonly string[]
  /** The sentence, followed by other accepted word orders. */
  sentences: readonly [string, ...string[]]
}

/** The words of a sentence to be put in order. The response lists their positions. */
export const order: Kind<OrderQuestion, readonly number[]> = {
  label: 'gameOrder',
  gameType: GameType.order,
  inTime: [3, 5],
  isQuick: true,
  goesOn: false,
  repeats: true,
  owns: () => false,

  make(card, { random }) {
    if (isWord(card) || card.multiChoices.length || card.backText.includes('/')) return undefined
    const sentence = sentenceOf(card)
    const words = sentence.split(' ')
    if (!hasSentence(card) || words.length < 3) return undefined
    // Blank lines are dropped, since an empty sentence would otherwise count as an accepted order.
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
    // No verdict until there are as many positions as words.
    if (positions.length < words.length) return undefined
    const given = wordsOf(positions.map(position => words[position]).join(' '))
    const right = sentences.some(sentence => wordsOf(sentence) === given)
    return { right, results: [{ card, right, skill: '0' }] }
  },

  explain({ card, sentences }) {
    const front = { ...frontOf(card), text: '' }
    const told = explainSides(card, front, [{ ...sideOf(sentences[0]), hint: card.backHint }])
    return { ...told, words: [] }
  },

  view: async () => (await import('./order-question')).OrderQuestionView,
}

/** Shuffles the words, but never into the right order. */
function mixed(words: readonly string[], random?: () => number): string[] {
  const result = shuffled(words, random)
  // Compares words, not positions: if only two equal words changed places, the sentence still
  // reads right.
  if (result.some((word, index) => word !== words[index])) return result
  const shift = 1 + randomInt(words.length - 1, random)
  return [...words.slice(shift), ...words.slice(0, shift)]
}
