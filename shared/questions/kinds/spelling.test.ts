/*
 * Checks which cards can be asked in writing, which letters the learner is offered and which texts
 * are accepted. Most tests change a few fields of a card, make a question of it with spelling.make
 * or typedQuestion, and pass a text to spelling.judge. The texts are marked as sent, because judge
 * has no verdict before that.
 */
import { expect, test } from 'vitest'
import { card, deck } from '../../../src/games/testing/fixtures'
import { type Card, CardProgress } from '../../records'
import { SourceCode } from '../../records/codes'
import { offeredLetters, spelling, typedQuestion } from './spelling'

/** A learner who writes their own language on a keyboard of another one. */
const foreign = { again: false, hasKeys: true, language: 0 }
const game = { ...deck(), cards: [], waiting: [] }
/**
 * Gives undefined if the card can't be asked in writing, which several rows below expect.
 */
const make = (more: Partial<Card>) => spelling.make(card(1, { frontText: 'hot', ...more }), game)

// The last column is "tiles" if the question brings letters to tap, "typed" if it has none, and
// undefined if there is no question. One entry in the history is enough to turn a short word from
// tiles to typing.
test.each<[string, Partial<Card>, string | undefined]>([
  ['a new word', { backText: 'ice tea' }, 'tiles'],
  ['a known word', { backText: 'cold', progress: CardProgress.create({ history: [1] }) }, 'typed'],
  ['a long word', { backText: 'temperature' }, 'typed'],
  ['a number', { backText: '1066' }, 'typed'],
  ['two answers', { backText: 'cat / dog' }, undefined],
  ['a sentence', { backText: 'it is very cold' }, undefined],
  ['a sentence without blanks', { backText: '私は学校に行きます' }, undefined],
  ['letters that some keyboards lack', { backText: 'São Paulo' }, 'tiles'],
  ['Vietnamese words', { backText: 'Hà Nội' }, 'tiles'],
  ['joined letters', { backText: 'خروف' }, 'typed'],
  ['a single letter', { backText: '羊' }, 'typed'],
  ['an apostrophe', { backText: "it's" }, 'tiles'],
  ['a number with a sign', { backText: '3.5' }, undefined],
  ['a formula', { backText: '2x + 1' }, undefined],
  ['choices of its own', { backText: 'cold', multiChoices: ['warm'] }, undefined],
  ['a pair with choices', { backText: 'cold', multiChoices: ['warm'], type: 2 }, 'tiles'],
])('%s', (_, more, expected) => {
  const question = make(more)
  // The check for a question comes first, so that undefined reaches the comparison instead of
  // counting as typed.
  expect(question && (question.letters ? 'tiles' : 'typed')).toBe(expected)
})

test.each(['สวัสดี', 'नमस्ते', '你好', 'İzmir', 'كِتَاب', 'Ẹ̀kọ́'])(
  '%s can be typed on a keyboard for English, with the letters that are offered',
  backText => {
    const question = make({ backText })!
    // Splits by code point, so a combining mark is an item of its own and has to be offered
    // separately. The capital of "İzmir" becomes an i and a dot in lower case.
    const typed = [...question.answer.toLowerCase()]
    const offered = offeredLetters(question, { language: 16, hasKeys: true, again: false })
    // Leaves out whatever is neither on the keyboard nor offered. If a needed letter is missing
    // from the offer, the text is incomplete and the verdict shows it.
    const text = typed.filter(letter => /[a-z]/.test(letter) || offered.includes(letter)).join('')
    expect(spelling.judge(question, { text, isSent: true })?.right).toBe(true)
  },
)

test('another usual spelling is right too', () => {
  const question = make({ backText: 'neighbour', code: 'neighbor' })!
  const judge = (text: string) => spelling.judge(question, { text, isSent: true })?.right
  // An empty text that was sent is wrong, not unanswered.
  expect(['neighbour', 'neighbor', 'naybour', ''].map(judge)).toEqual([true, true, false, false])
})

// On the learner's own cards a leading "to" can be missing or added, but it isn't enough alone,
// and a different article is still wrong. On other content the same "run" for "to run" is not
// accepted.
test.each<[language: number, answer: string, text: string, isOwn: boolean, right: boolean]>([
  [16, 'to run', 'run', true, true],
  [0, 'run / jog', 'to jog', true, true],
  [16, 'to run', 'run', false, false],
  [16, 'to run', 'to', true, false],
  [24, 'der Hund', 'die Hund', true, false],
])('in language %i, "%s" is written "%s" on a card (own: %s): %s', (...each) => {
  const [backLanguage, backText, text, isOwn, right] = each
  const database = isOwn ? SourceCode.own : SourceCode.content
  // spelling.make turns down two answers such as "cat / dog", so the question is made directly.
  const question = typedQuestion(card(1, { backLanguage, backText, database }))
  expect(spelling.judge(question, { text, isSent: true })?.right).toBe(right)
})

// The first row offers the same special letters and marks whatever the word is, and none without a
// keyboard. The other rows offer letters of the answer itself: for "кот" as soon as the keyboard
// is for another language, for "猫" only when the word is asked again.
test.each<[number, string, typeof foreign, string]>([
  [62, 'cừu', foreign, 'ăâđêôơư\u0300\u0301\u0303\u0309\u0323'],
  [62, 'cừu', { ...foreign, hasKeys: false }, ''],
  [49, 'кот', foreign, ''],
  [49, 'кот', { ...foreign, again: true }, 'кот'],
  [49, 'кот', { ...foreign, language: 16 }, 'кот'],
  [35, '猫', { ...foreign, language: 16 }, ''],
  [35, '猫', { ...foreign, language: 16, again: true }, '猫'],
])(
  'in language %i, learners can tap the letters of "%s" if %o',
  (backLanguage, backText, from, offered) => {
    const question = typedQuestion(card(1, { backLanguage, backText }))
    // A language of 0 in a row means that the keyboard fits the card.
    const language = from.language || backLanguage
    expect(offeredLetters(question, { ...from, language }).join('')).toBe(offered)
  },
)

/**
 * The base for the table below; each row overrides some fields. Both synonyms stand in the code
 * field, separated by a slash.
 */
const phone: Partial<Card> = {
  frontText: 'mobile phone',
  frontLanguage: 16,
  backText: 'Handy',
  backLanguage: 24,
  code: 'Mobiltelefon / Smartphone',
  database: SourceCode.vocabulary,
}
/**
 * The code is emptied so that the synonyms of the base card don't count for this word.
 */
const butter = { backText: 'bơ', backLanguage: 62, code: '' }
const french = { backText: 'arbre', backLanguage: 21, code: '' }
const english = { code: 'cell phone' }
const written = { listening: { isOn: true } }
/**
 * Differs from the English card only by an entry in its history. With listening on, that changes
 * the question: the synonym "cell phone" is right for the new word and wrong for this one.
 */
const heard = { ...english, progress: CardProgress.create({ history: [1] }) }

// An article is accepted before the word or a synonym, also when it is joined as in "L'arbre", but
// neither alone nor from another language. "quả" is not treated like an article, because it
// changes the word.
test.each<[string, Partial<Card>, object, string, boolean]>([
  ['an article', {}, {}, 'das Handy', true],
  ['a synonym', {}, {}, 'mobiltelefon', true],
  ['a classifier that makes it another word', butter, {}, 'quả bơ', false],
  ['a synonym with an article', {}, {}, 'Das Smartphone', true],
  ['an article that is part of the word', french, {}, "L'arbre", true],
  ['an article alone', {}, {}, 'das', false],
  ['an article of another language', {}, {}, 'the Handy', false],
  ['another word', {}, {}, 'das Telefon', false],
  ['an English synonym', english, written, 'a cell phone', true],
  ['the translation of an English word', english, written, 'Handy', false],
  ['another word than the one that was heard', heard, written, 'cell phone', false],
])('a word of the vocabulary is written with %s', (_, more, listening, text, right) => {
  const question = spelling.make(card(1, { ...phone, ...more }), { ...game, ...listening })!
  expect(spelling.judge(question, { text, isSent: true })?.right).toBe(right)
})

// With the text "hot" on the front, its sound gives way to that of the answer. Without text the
// question would be lost, so it keeps its own.
test('the answer is heard, unless the question is only a sound', () => {
  const sounds = { frontSound: 'question.mp3', backSound: 'answer.mp3', backText: 'cold' }
  expect(make(sounds)?.front.sound).toBe('answer.mp3')
  expect(make({ ...sounds, frontText: '' })?.front.sound).toBe('question.mp3')
})

test('half of the well-known words are heard in their example', () => {
  const word = card(1, {
    frontText: 'cold',
    backText: 'kalt',
    backHint: 'It is cold.',
    database: SourceCode.vocabulary,
    progress: CardProgress.create({ history: [1, 1, 1, 1] }),
  })
  // Fixes the random draw, so that the test decides whether the example is used.
  const hear = (draw: number, more: Partial<Card> = {}) =>
    spelling.make({ ...word, ...more }, { ...game, random: () => draw, listening: { isOn: true } })
  expect(hear(0.9)?.answer).toBe('cold')
  // Even a draw of 0 keeps the word here: the example has only three words, while the one with
  // four below is used.
  expect(hear(0)?.answer).toBe('cold')
  const sentence = hear(0, { backHint: 'The water is cold.' })!
  expect(sentence.front).toMatchObject({ text: 'The water is cold.', isHeard: true })
  // The full stop is shown in the front but isn't part of the answer.
  expect(sentence.answer).toBe('The water is cold')
  expect(spelling.explain(sentence).why).toBe('cold: kalt')
})

test('is judged when it is sent', () => {
  const question = make({ backText: 'ice tea' })!
  // Six letters for "ice tea": the e comes twice, and the blank gets no tile.
  expect([...question.letters!].sort().join('')).toBe('aceeit')
  expect(spelling.judge(question, { text: 'ice tea' })).toBeUndefined()
  // Capitals and extra blanks don't matter, but a blank that is left out does.
  expect(spelling.judge(question, { text: ' Ice  tea', isSent: true })?.right).toBe(true)
  expect(spelling.judge(question, { text: 'icetea', isSent: true })?.right).toBe(false)
})
