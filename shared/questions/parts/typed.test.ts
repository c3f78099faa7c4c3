/*
 * Checks that a typed answer gets the same verdict wherever a learner can type it. A table of
 * accepted and typed texts runs through each entry of `ways`, which builds its own question from
 * one card and asks the judge of that kind. A row that fails in a single way therefore points to
 * how that way builds or judges its question. A second, smaller table sends typed answers through
 * `judgeAnswers`, where the verdict of the device counts too.
 */
import { expect, test } from 'vitest'
import { card, deck } from '../../../src/games/testing/fixtures'
import type { Quiz } from '../../learning/challenges'
import { Card } from '../../records'
import { GameType, LanguageId, SourceCode } from '../../records/codes'
import { passage } from '../kinds/passage'
import { spelling, typedQuestion } from '../kinds/spelling'
import { judgeAnswers } from '../quizzes'

const { arabic, english, serbian, vietnamese } = LanguageId
/**
 * Also the default of `backLanguage` in `Card`. Its rows make sure that American spellings are
 * only merged for English: "centre" isn't "center" here.
 */
const unknown = 0
/**
 * 37 has to equal `LanguageId.korean`: the rule under that id drops blanks, and the Korean row
 * needs it.
 */
const [french, german, greek, hindi, japanese, korean] = [21, 24, 25, 29, 35, 37]
const [persian, romanian, russian, turkish, ukrainian] = [45, 48, 49, 59, 60]

/**
 * Undefined means that no verdict came back. It equals neither true nor false, so such a row
 * fails.
 */
type Judge = (card: Card, text: string) => boolean | undefined

const isSent = true

/** Everywhere that learners type. */
const ways: Readonly<Record<string, Judge>> = {
  'own card': (card, text) => spelling.judge(typedQuestion(card), { text, isSent })?.right,
  word: (card, text) =>
    ways['own card']!(Card.copy(card, { database: SourceCode.vocabulary }), text),
  // Moves the answer to `code` and puts "other" in its place, so "New York" can only be right
  // through `code`. Going through `word` also gives the copy the vocabulary database.
  synonym: (card, text) =>
    ways.word!(Card.copy(card, { backText: 'other', code: card.backText }), text),
  // `isSentence` comes after the spread, so it wins over what `typedQuestion` has set.
  dictation: (card, text) =>
    spelling.judge({ ...typedQuestion(card), isSentence: true }, { text, isSent })?.right,
  passage: (child, text) => {
    // Needs the imported `card`, so the parameter can't have that name as it does in the other
    // ways.
    const whole = card(2, { hasChild: 1, childCards: [child] })
    const question = passage.make(whole, { ...deck(), cards: [], waiting: [] })!
    return passage.judge(question, { parts: [{ text }], isSent })?.right
  },
}

// Each row has the language, the accepted answer, the typed text and the verdict. The rows with
// numbers depend on the order of steps in `spellingsOf`: "3.5" becomes "3٫5" before punctuation is
// dropped, or it would equal "35". In "10 000,5" the gap goes first and then the comma becomes the
// decimal sign, which gives "10000٫5"; "10,000.5" loses its comma as punctuation and ends up the
// same.
test.each<[number, string, string, boolean]>([
  [english, 'New York', ' new  york. ', true],
  [english, 'New\u00a0York', 'New York', true],
  [english, 'its', 'it’s', true],
  [english, 'T-shirt', 'T shirt', true],
  [english, 'X-ray', 'xray', true],
  [english, 'Port-au-Prince', 'port au prince', true],
  [english, 'ice cream', 'ice-cream', true],
  [english, 'ice cream', 'icecream', false],
  [english, '-5', '5', false],
  [english, '5', '- 5', false],
  [english, '35', '3.5', false],
  [english, '3.5', '35', false],
  [english, '3.5', '3,5', true],
  [english, '100000', '1,00,000', true],
  [english, '10,000.5', '10 000,5', true],
  [english, '10:30', '10.30', true],
  [english, '10:30', '1030', true],
  [english, 'my neighbours like grey doughnuts', 'My neighbors like gray donuts', true],
  [english, 'two litres', 'two liters', true],
  [english, 'four', 'for', false],
  [english, 'She organised her jewellery', 'she organized her jewelry', true],
  [english, 'the travellers’ centre', 'the travelers center', true],
  [english, 'enrolment', 'enrollment', true],
  [english, 'the lustre of a sceptre', 'the luster of a scepter', true],
  [english, 'letter', 'lettre', false],
  [english, 'exercise', 'exercize', false],
  [english, '42 km', '42km', true],
  [english, '7am', '7 a.m.', true],
  [english, '2 1', '21', false],
  [english, '1945', '１９４５', true],
  [english, 'colour / color', 'Color', true],
  [english, 'a/b', 'a', false],
  [english, 'a/b', 'A/B', true],
  [french, 'crâne', 'cra\u0302ne', true],
  [french, 'crâne', 'crane', false],
  [french, 'œuf', 'oeuf', true],
  [french, 'litre', 'liter', false],
  [unknown, 'septembre', 'september', false],
  [unknown, 'montre', 'monter', false],
  [unknown, 'centre', 'center', false],
  [german, 'Fußball', 'Fussball', true],
  [german, 'schön', 'schon', false],
  [vietnamese, 'hóa học', 'hoá học', true],
  [vietnamese, 'hoá học', 'hóa học', true],
  [vietnamese, 'khoẻ', 'khỏe', true],
  [vietnamese, 'thủy', 'thuỷ', true],
  [vietnamese, 'hóa', 'hoa', false],
  [vietnamese, 'hóa', 'hòa', false],
  [turkish, 'Işık', 'ışık', true],
  [turkish, 'İzmir', 'izmir', true],
  [turkish, 'sıkı', 'siki', false],
  [romanian, 'pește', 'peşte', true],
  [russian, 'жёлтый', 'желтый', true],
  [russian, 'мед', 'мёд', true],
  [russian, 'чай', 'чаи', false],
  [russian, 'мак', 'mak', false],
  [greek, 'σκύλος', 'ΣΚΥΛΟΣ', true],
  [greek, 'σκύλος', 'ΣΚΎΛΟΣ', true],
  [greek, 'σκύλος', 'σκυλος', false],
  [ukrainian, 'м’яч', 'мʼяч', true],
  [ukrainian, 'мʼяч', "м'яч", true],
  [serbian, 'љубичаста', 'ljubičasta', true],
  [serbian, 'Џеп', 'džep', true],
  [serbian, 'чај', 'caj', false],
  [arabic, 'كِتَاب', 'كتاب', true],
  [arabic, 'أرنب', 'ارنب', true],
  [arabic, 'آلة', 'اله', true],
  [arabic, '1945', '١٩٤٥', true],
  [persian, 'آب‌نبات', 'آب نبات', true],
  [persian, 'آب‌نبات', 'آبنبات', true],
  [persian, 'کتاب', 'كتاب', true],
  [persian, 'آب', 'اب', false],
  [28, 'שָׁלוֹם', 'שלום', true],
  [hindi, 'केकड़ा', 'केकडा', true],
  [hindi, 'हिन्दी', 'हिंदी', true],
  [hindi, 'काँटा', 'कांटा', true],
  [hindi, 'केला', 'कला', false],
  [28, 'בית־ספר', 'בית ספר', true],
  [28, 'בית ספר', 'בית-ספר', true],
  [arabic, 'سلام', 'ﺳﻼم', true],
  [arabic, 'سلام', '\u200fسلام\u200e', true],
  [58, 'แมว', 'เเมว', true],
  [58, 'น้ำ', 'น\u200b้ำ', true],
  [58, 'สวัสดี', 'สวสด', false],
  [japanese, 'りんご', 'リンゴ', true],
  [japanese, 'Tシャツ', 'Ｔｼｬﾂ', true],
  [japanese, 'ガム', 'カム', false],
  [korean, '퍼즐 조각', '퍼즐조각', true],
])('in language %i, "%s" typed as "%s": %s', (backLanguage, backText, text, right) => {
  const asked = card(1, { backText, backLanguage })
  // Keeps the name beside each verdict, so a failure shows which way disagrees.
  const judged = Object.entries(ways).map(([way, judge]) => [way, judge(asked, text)])
  expect(judged).toEqual(Object.keys(ways).map(way => [way, right]))
})

/**
 * Has no `language`, so `cardOf` falls back on English, and "neighbor" fits "neighbour".
 */
const quiz: Quiz = {
  ...{ id: 7, parentId: 1, topicId: 1, topicName: '', level: 0, correctIndex: 0 },
  ...{ questionText: 'x', hint: '', questionImage: '', questionSound: '' },
  gameType: GameType.spelling,
  answers: [
    { a: 'neighbour', i: 0 },
    { a: 'friend', i: 1 },
  ],
}

// The service can only lower the verdict of the device: `judgeAnswers` joins the two with `&&`, so
// a false stays false even for a fitting text.
test.each<[string, string, boolean, boolean]>([
  ['the usual spelling', 'neighbor', true, true],
  ['what the app of the player took for wrong', 'neighbor', false, false],
  ['another word that is called right', 'friend', true, false],
])('the service judges a challenge: %s', (_, text, isCalledRight, right) => {
  // Index 0 is the right choice, but `isRight` skips its check of the index because `text` is set.
  // Otherwise "friend" would count as right.
  const given = new Map([['7', { index: 0, right: isCalledRight, text, time: 1 }]])
  expect(judgeAnswers([quiz], given).get('7')?.right).toBe(right)
})
