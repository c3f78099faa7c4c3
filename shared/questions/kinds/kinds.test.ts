/*
 * Has single cards asked and checks the kind of question that results, its right and wrong answers
 * and its explanation. Most cases go through `ask`, which gives the card a history, passes it to
 * `askCards` with a deck of lenders and sorts the choices by whether they are right. Studying,
 * pairs and playability are checked by calling their functions directly.
 */
import { describe, expect, test } from 'vitest'
import { askCards } from '../../../src/games/asking/ask'
import { card, deck, seeded } from '../../../src/games/testing/fixtures'
import { type Card, CardProgress } from '../../records'
import { SourceCode, TopicType } from '../../records/codes'
import { isPlayable } from '../parts/playable'
import { studyQuestion } from './flip'
import { kindOf } from './kinds'
import { differentPairs } from './matching'

const ask = (one: Card, lenders: Card[] = [], level = 1) => {
  // Level 1 is an empty history, and each higher level adds one entry.
  const history = Array(level - 1).fill(1)
  // The progress is set on a copy, so a card that is also among the lenders stays as it was.
  const known = { ...one, progress: CardProgress.create({ history }) }
  const question = askCards([known], 1, deck(lenders))[0]!
  // Other kinds have no choices, so both lists of texts are empty for them.
  const choices = question.kind === 'choice' ? question.choices : []
  const texts = (right: boolean) =>
    choices.filter(choice => choice.right === right).map(choice => choice.text)
  // The wrong texts are sorted because choices may be shuffled. Callers sort the right ones where
  // there can be several.
  return { kind: question.kind, right: texts(true), wrong: texts(false).sort(), question }
}

test('a looked-up word shows all its translations, of which one is the answer', () => {
  const word = card(1, { frontText: 'leave', backText: 'quitter', backTexts: ['laisser'] })
  const { question, right } = ask(word, [card(2), card(3)])
  expect(right).toEqual(['quitter'])
  // The explanation names both translations, although only "quitter" was offered as a choice.
  expect(kindOf(question).explain(question).answer).toBe('quitter, laisser')
  expect(studyQuestion(word).back.text).toBe('quitter, laisser')
})

describe('choices', () => {
  test.each<[string, Partial<Card>, string[], string[]]>([
    ['own wrong answers', { multiChoices: ['B', 'C'] }, ['A'], ['B', 'C']],
    ['no answer twice', { multiChoices: ['B', ' B ', 'C', '', 'null'] }, ['A'], ['B', 'C']],
    ['the right text is never wrong', { multiChoices: ['A', 'B'] }, ['A'], ['B']],
    [
      'several right answers',
      { backText: '', backTexts: ['A', 'D', 'A'], multiChoices: ['B', 'D'] },
      ['A', 'D'],
      ['B'],
    ],
    ['all answers right', { backText: '', backTexts: ['A', 'D'] }, ['A', 'D'], []],
    [
      'other spellings of the answer are not wrong',
      { backTexts: ['a'], multiChoices: ['a', 'B'] },
      ['A'],
      ['B'],
    ],
  ])('%s', (_, more, right, wrong) => {
    // There are no lenders here, so each wrong answer comes from the card itself.
    const asked = ask(card(1, { backText: 'A', ...more }))
    expect(asked.right.sort()).toEqual(right)
    expect(asked.wrong).toEqual(wrong)
  })

  test('are borrowed from other cards, more of them the better the card is known', () => {
    // Cards 4 to 9 remain as lenders: card 1 is the one asked, card 2 has the same answer and card
    // 3 has child cards.
    const lenders = [
      card(1),
      card(2, { backText: 'answer 1' }),
      card(3, { hasChild: 1 }),
      ...[4, 5, 6, 7, 8, 9].map(id => card(id)),
    ]
    const { wrong } = ask(card(1), lenders)
    expect(wrong).toHaveLength(2)
    expect(wrong).not.toContain('answer 1')
    expect(wrong).not.toContain('answer 3')
    // Two entries in the history raise the number of borrowed answers from 2 to 3, and four
    // entries raise it to 4.
    expect(ask(card(1), lenders, 3).wrong).toHaveLength(3)
    expect(ask(card(1), lenders, 5).wrong).toHaveLength(4)
  })

  test('are never right, too: not another answer to the question, nor a synonym', () => {
    // The synonyms stand in `code`, separated by a slash. "rennen" isn't among them: it is ruled
    // out because another card gives it as an answer to the same front text.
    const run = card(1, { frontText: 'to run', backText: 'laufen', code: 'joggen / flitzen' })
    const lenders = [
      run,
      ...['rennen', 'Laufen'].map((backText, at) =>
        card(2 + at, { frontText: 'To run', backText }),
      ),
      ...['Rennen', 'Joggen', 'LAUFEN', 'laufen.', 'flitzen'].map((backText, at) =>
        card(4 + at, { backText, backImage: `/${at}.png` }),
      ),
      ...['gehen', 'Gehen', 'gehen!', 'höre', 'ho\u0308re'].map((backText, at) =>
        card(9 + at, { backText }),
      ),
    ]
    // Four answers are wanted at this level, but only two different ones are left, so the question
    // has fewer.
    const { wrong } = ask(run, lenders, 5)
    // Any spelling of a word may be the one that is kept, so sign, case and the form of the umlaut
    // are evened out before comparing.
    expect(wrong.map(text => text.replace('!', '').normalize('NFC').toLowerCase())).toEqual([
      'gehen',
      'höre',
    ])
    // "Joggen" is a synonym of the first card's answer, so the second card can't be matched
    // without doubt and is left out.
    const pairs = [run, card(2, { backText: 'Joggen', backImage: '/2.png' }), card(3)]
    expect(differentPairs(pairs).map(({ id }) => id)).toEqual(['1', '3'])
  })

  test('stand in any order', () => {
    // One deck serves all 60 questions, so its random source isn't set up anew for each.
    const shared = deck([], seeded())
    // The right answer is "answer 1" and not a single letter, so `inOrder` shuffles the choices
    // instead of sorting them.
    const one = card(1, { multiChoices: ['B', 'C', 'D'] })
    const places = Array.from({ length: 60 }, () => {
      // Another kind of question gives false here, which makes the comparison of the places fail.
      const question = askCards([one], 1, shared)[0]!
      return question.kind === 'choice' && question.choices.findIndex(choice => choice.right)
    })
    expect(new Set(places)).toEqual(new Set([0, 1, 2, 3]))
  })
})

test('pictures without a text belong to a word, also the wrong ones', () => {
  const words = ['cow', 'goat', 'sheep'].map((frontText, id) => {
    const picture = { backText: '', backImage: `/${id}.png`, backHint: `I saw a ${frontText}.` }
    return card(id, { ...picture, frontText, database: SourceCode.vocabulary })
  })
  // A new card borrows two answers, so with three words all of them must appear.
  const { question } = ask(words[2]!, words)
  const shown = question.kind === 'choice' ? question.choices : []
  expect(shown.map(({ pictured }) => pictured?.word).sort()).toEqual(['cow', 'goat', 'sheep'])
})

test('a card that nobody lends wrong answers becomes a flip card that still counts', () => {
  // The only other card has the same answer, so `choice.make` finds nothing to borrow and returns
  // nothing.
  const { question } = ask(card(1), [card(1), card(2, { backText: 'answer 1' })])
  // `flip.make` replaces the game type of the study question, 1, with that of a multiple choice,
  // 3.
  expect(question).toMatchObject({ kind: 'flip', gameType: 3, back: { text: 'answer 1' } })
})

test('only complete questions are asked', () => {
  expect(isPlayable(card(1))).toBe(true)
  expect(isPlayable(card(1, { frontText: '', frontImage: '/a.png' }))).toBe(true)
  // Only "null" in small letters counts as missing, and in the learner's own cards even that is a
  // text.
  expect(isPlayable(card(1, { frontText: 'zero', backText: 'Null' }))).toBe(true)
  expect(isPlayable(card(1, { backText: 'null', database: SourceCode.own }))).toBe(true)
  for (const more of [
    { backText: ' ' },
    { backText: 'null' },
    { frontText: '' },
    { hasChild: 1 },
    { type: 13, frontText: '' },
  ]) {
    expect(isPlayable(card(1, more))).toBe(false)
  }
})

test('studying a passage shows its questions on the back', () => {
  // `studyQuestion` doesn't check whether a card is playable, so it also takes a passage, which
  // `isPlayable` refuses.
  const passage = card(1, { hasChild: 1, childCards: [card(2), card(3)] })
  expect(studyQuestion(passage)).toMatchObject({
    gameType: 1,
    back: { text: '<b>1</b>. question 2<br><br><b>2</b>. question 3' },
  })
})

test('the explanation holds what both sides say, and never the answer twice', () => {
  const told = (more: Partial<Card>) => {
    // The wrong answer "x" makes the card a multiple choice without any lenders.
    const { question } = ask(card(1, { multiChoices: ['x'], ...more }))
    return kindOf(question).explain(question)
  }
  expect(told({ frontHint: 'a', backHint: 'b' })).toMatchObject({
    answer: 'answer 1',
    why: 'a<br>b',
  })
  // The hint differs from the answer only in case and a leading blank, so it counts as a
  // repetition and is dropped.
  expect(told({ frontHint: ' ANSWER 1' })).toMatchObject({ answer: 'answer 1', why: '' })
})

test.each(['speaking', 'writing'] as const)('a text by a learner for %s can be opened', kind => {
  // Child cards and an empty back make other cards unplayable, but not cards of these two types.
  const text = card(1, { type: TopicType[kind], hasChild: 1, frontText: 'My summer', backText: '' })
  expect(isPlayable(text)).toBe(true)
  expect(ask(text)).toMatchObject({ kind })
})
