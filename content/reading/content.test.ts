/*
 * Reads small sources that are kept in a Map from path to text, instead of a folder. One table
 * pairs broken sources with the place and reason that the error has to contain; the tests after it
 * read sound sources and compare the questions, languages, ids and warnings. Line numbers in the
 * expectations are counted from the strings, so a line added to a source moves them. Formulas are
 * checked in a separate asynchronous step, which takes the result of reading.
 */
import { expect, test } from 'vitest'
import { speechPath } from '../../shared/learning/speech'
import { toRecords } from '../packing/topic-records'
import { readContent } from './content'
import { checkFormulas } from './formulas'

/** A source with one topic and these questions. */
const sourceOf = (questions: string, more: [string, string][] = []) =>
  new Map([['outline.md', '# Tests (tests)\n- [Topic](a.txt)'], ['a.txt', questions], ...more])

/**
 * Reading throws if the source has a mistake, so a test that gets a topic from here also shows
 * that its source is accepted. The key is the path to which the outline links.
 */
const topicIn = (source: ReadonlyMap<string, string>) => readContent(source).topics.get('a.txt')!

const good = 'Two plus two?\n= 4\n- 5'

const mistakes: [reason: string, source: ReadonlyMap<string, string>, message: string][] = [
  ['no answer', sourceOf(`${good}\n\nThree?\n- 4`), 'a.txt:5: no right answer'],
  [
    'no right answer beside cards with wrong ones',
    sourceOf('hide => hid\n- hided\n\nThree?\n- 4'),
    'a.txt:4: no right answer',
  ],
  ['unknown type', sourceOf('type: quiz\nTwo?\n= 2\n- 3'), 'a.txt:1: unknown type "quiz"'],
  ['unknown setting', sourceOf('pic: x\nTwo?\n= 2\n- 3'), 'a.txt:1: unknown setting "pic"'],
  [
    'the same question twice',
    sourceOf(`${good}\n\n${good}`),
    'a.txt:5: "Two plus two?" is already',
  ],
  [
    'the same question with another blank',
    sourceOf('Qui ?\n= a\n- b\n\nQui\u00a0?\n= a\n- b'),
    'a.txt:5: "Qui\u00a0?" is already',
  ],
  [
    'the same id twice',
    sourceOf('id: x\nTwo?\n= 2\n- 3\n\nid: x\nThree?\n= 3\n- 4'),
    'a.txt:6: "x" is already in line 1',
  ],
  [
    'no such picture in a page of theory',
    sourceOf(good, [['a.html', '<p><img alt="" src="cat.svg"></p>']]),
    'a.html:1: the picture "cat.svg"',
  ],
  ['no such picture', sourceOf(`picture: cat.svg\n${good}`), 'a.txt:1: the picture "cat.svg"'],
  ['no notes', sourceOf(`notes: C4 H4\n${good}`), 'a.txt:1: "C4 H4" are no notes'],
  [
    'an answer that is also wrong',
    sourceOf('Two?\n= 2\n- 2'),
    'a.txt:1: the choice "2" is doubled',
  ],
  ['text after the answers', sourceOf(`${good}\nThree?`), 'a.txt:4: text after the answers'],
  ['two cards with one answer', sourceOf('a => x\nb => x'), 'a.txt:2: "x" is also the answer'],
  ['a line that is no card', sourceOf('a => x\nb = y'), 'a.txt:2: a list of cards needs'],
  [
    'a merge that was left open',
    sourceOf(`${good}\n\n<<<<<<< HEAD\n${good}\n=======\n>>>>>>> other`),
    'a.txt:5: two people have changed this',
  ],
  ['cards from a spreadsheet', sourceOf('a\tx\nb\ty'), 'a.txt:1: a card needs " => "'],
  [
    'a type of cards without cards',
    sourceOf('type: order\nIt rains.'),
    '"type: order" needs cards',
  ],
  [
    'an empty line in a passage',
    sourceOf('type: passage\nIt rained.\n\nIt stopped.\n\nWhat?\n= a\n- b'),
    'a.txt:4: no right answer; begin it with "= "; a passage has no empty lines',
  ],
  [
    'a wrong answer that is right',
    sourceOf('hide => hid\n- hided / hid'),
    'a.txt:2: "hid" is both',
  ],
  ['no outline', new Map([['a.txt', good]]), 'outline.md:1: this file is missing'],
  ['unknown type of cards', sourceOf('type: typing\na => x'), 'a.txt:1: unknown type "typing"'],
  ['an empty line before the answers', sourceOf('Who?\n\n= a\n- b'), 'a.txt:3: no question text'],
  [
    'an answer to a passage that nobody can type',
    sourceOf('type: passage\nIt is hot.\n\nHow hot?\n= 37 °C'),
    'a.txt:4: "37 °C" is hard to type',
  ],
  [
    'an answer that keyboards lack',
    sourceOf(`${good}\n\nWhere?\n= São Paulo`),
    'a.txt:5: no wrong choices',
  ],
  ['a long answer to type', sourceOf(`${good}\n\na => b, c or d`), 'a.txt:5: no wrong choices'],
  [
    'a setting below the question',
    sourceOf('Who?\npicture: 🦉\n= b'),
    'a.txt:2: "picture:" belongs',
  ],
  ['a long dash', sourceOf('Who?\n– a\n= b'), 'a.txt:2: begin wrong answers with a short dash'],
  ['a missing blank', sourceOf('Who?\n-a\n= b'), 'a.txt:2: a blank is missing after "-"'],
  ['another encoding', sourceOf('H\uFFFDren?\n= 1\n- 2'), 'a.txt:1: unreadable letters'],
  ['a passage without questions', sourceOf('type: passage\nText'), 'a.txt:1: no questions after'],
  [
    'a task among questions',
    sourceOf(`${good}\n\ntype: writing\nWrite.`),
    'a.txt:5: a writing needs a topic',
  ],
  ['a formula that stays text', sourceOf('Is $x^2$?\n= 1\n- 2'), 'a.txt:1: $x^2$ isn'],
  ['a letter as a formula', sourceOf('The radius $r$?\n= 1\n- 2'), 'write $'],
  ['no such recording', sourceOf(`sound: a.mp3\n${good}`), 'a.txt:1: the recording "a.mp3"'],
  ['a strange recording', sourceOf(`sound: => a.wma\n${good}`), 'a.txt:1: "a.wma" is no MP3'],
  ['two sounds', sourceOf(`sound: a.mp3\nnotes: C4\n${good}`), 'a.txt:1: a question is heard in'],
  [
    'a picture of another kind',
    sourceOf(`picture: a.heic\n${good}`, [['pictures/a.heic', 'ftypheic']]),
    'a.txt:1: the picture "a.heic" can',
  ],
  [
    'no such file',
    new Map([['outline.md', '# T (tests)\n- [A](b.txt)']]),
    'outline.md:2: there is no',
  ],
  [
    'a file that is called slightly differently',
    new Map([...sourceOf(good), ['outline.md', '# T (tests)\n- [A](A.TXT)']]),
    'is it "a.txt"?',
  ],
  [
    'two folders with one name',
    new Map([...sourceOf(good), ['outline.md', '# T (tests)\n- A\n  - [A](a.txt)\n- A\n  - B']]),
    'outline.md:4: "A" is already in line 2',
  ],
  [
    'a colour before its picture',
    new Map([['outline.md', '# T (tests)\n- A {red 🌍}']]),
    'outline.md:2: a picture and a colour',
  ],
  ['unknown kind of tab', new Map([['outline.md', '# T (games)']]), 'outline.md:1: unknown kind'],
  [
    'unknown colour',
    new Map([['outline.md', '# T (tests)\n- A {🌍 red}']]),
    'outline.md:2: unknown colour "red"',
  ],
  [
    'no such drawing',
    new Map([['outline.md', '# T (tests)\n- A {cat.svg}']]),
    'outline.md:2: the picture "cat.svg"',
  ],
  [
    'a group of words whose picture is one of them',
    sourceOf(good, [['vocabulary.txt', '[animal] 🐘\n🐕 🐘']]),
    'vocabulary.txt:1: 🐘 would give away',
  ],
]

// The first value of a row fills the "%s", so the reason is just the title of the test.
test.each(mistakes)('names file, line and reason: %s', (_, source, message) => {
  // Reading is wrapped in a function, since `toThrow` has to call it to catch the error. A string
  // matches if the message contains it.
  expect(() => readContent(source)).toThrow(message)
})

// The sign at the start of a line decides what it is: "=" a right answer, "-" a wrong one, "~"
// another accepted way to type it, "!" the explanation. The empty line ends the passage, and the
// remark before the type leaves no trace in its text.
test('reads every kind of question', () => {
  const source = sourceOf(`# remark
type: passage
First paragraph.
Second paragraph.

What comes first?
= The first
- The second
! It says so.

Type the number of paragraphs
= two
~ 2`)
  // The passage is one question of the topic; the two questions below it are its parts.
  const [passage] = topicIn(source).questions
  expect(passage).toMatchObject({ type: 'passage', text: 'First paragraph.\nSecond paragraph.' })
  // Lists must have the same length to match, so there are exactly two parts, and the one that is
  // typed has an empty list of wrong answers.
  expect(passage!.parts).toMatchObject([
    { answers: ['The first'], wrong: ['The second'], explanation: 'It says so.' },
    { answers: ['two'], variants: ['2'], wrong: [] },
  ])
})

test('reads what other programs make of the signs', () => {
  const tabs = '# T (tests) \n- A\u00a0{🌍 blue}\n\t- [B](a.txt) '
  // Besides capitals and no-break spaces, this has a full-width equals sign and an invisible
  // right-to-left mark. "#1" stays in the question, unlike "# " with a blank, which begins a
  // remark. The arrow after "!" must not make a card of the explanation.
  const pasted =
    'Language: fr\n\nPicture\u00a0: 🦉\n#1 Qui\u00a0?\n＝ Co\n-\u00a0CO\n\u200f- co\n!\u00a0A => B'
  const source = new Map([
    ['outline.md', tabs],
    ['a.txt', pasted],
  ])
  // The no-break space after the name must not become a part of it, and the tab has to count as
  // indentation.
  expect(readContent(source).tabs[0]!.children).toMatchObject([
    { name: 'A', picture: '🌍', color: 'blue' },
  ])
  expect(topicIn(source).languages).toEqual({ front: 21, back: 21 })
  // "Co", "CO" and "co" are three different choices, so case must not be ignored when doubled ones
  // are looked for.
  expect(topicIn(source).questions).toMatchObject([
    { text: '#1 Qui\u00a0?', picture: '🦉', answers: ['Co'], wrong: ['CO', 'co'] },
  ])
})

test('finds formulas that learners would see as text', async () => {
  // The text becomes a question with two choices. `readContent` has to accept it before its
  // formulas are looked at.
  const check = (text: string) => checkFormulas(readContent(sourceOf(`${text}\n= a\n- b`)))
  // Both ways to mark a formula are fine, and neither the single "$" of a price nor an escaped one
  // is taken for the start of another.
  await check('$\\frac{1}{2}$ of \\(x\\), at $5 or \\$6')
  await check('Between $5 and $6?')
  await expect(check('$\\ce{H2O}$')).rejects.toThrow(
    'a.txt:1: the formula "\\ce{H2O}" can\'t be drawn',
  )
  await expect(check('\\frac{1}{2}')).rejects.toThrow('needs "$" at both ends')
  // The signs pair up from the left, so the first formula found is "5 and ". It begins with a
  // digit and ends with a blank, which gives it away as a price.
  await expect(check('$5 and $\\frac{1}{2}$')).rejects.toThrow('write the sign of a price as')
})

test('only warns of what learners can live with', () => {
  const long = Array.from({ length: 10 }, (_, index) => `${index}?\n= longer\n- short`)
  const source = sourceOf(
    [
      ...long,
      'Who?\n= Whoever comes first at the crossing\n- You',
      'Which?\n= a\n= b',
      '5+5?\n= ten',
      'How many?\n= a) 1\n- b) 2',
    ].join('\n\n'),
    [['x/b.txt', good]],
  )
  // Exactly these six are expected, in this order, which isn't that of the lines. Twelve questions
  // have wrong choices: the ten, "Who?" and "How many?". The right answer is the longest in the
  // first eleven, while "a) 1" and "b) 2" are equally long. Missing wrong choices are only a
  // warning for "ten", but a mistake for the answers in the table that are hard to type.
  expect(readContent(source).warnings).toEqual([
    expect.stringContaining('a.txt:41: the right answer is much longer'),
    expect.stringContaining('a.txt:45: all answers are right'),
    expect.stringContaining('a.txt:52: answers are shown in any order'),
    expect.stringContaining('a.txt:1: the right answer is the longest 11 of 12 times'),
    expect.stringContaining('a.txt:49: no wrong choices'),
    expect.stringContaining('x/b.txt:1: no topic of outline.md'),
  ])
})

test('names texts without a recording, and recordings without a text', () => {
  // The two "hear:" lines of the first question are one text, so three such lines need two
  // recordings.
  const heard = 'hear: Where?\nhear: Or when?\n= Here\n- Never\n\nhear: Who?\n= You\n- Yes'
  // A recording is found by the path that is made from its text, so its content can be empty here.
  const recordings = ['Where? Or when?', 'Who?'].map((text): [string, string] => [
    speechPath(text),
    '',
  ])
  expect(readContent(sourceOf(heard, recordings)).warnings).toEqual([])
  // Without any recordings, one warning counts the texts instead of naming each.
  expect(readContent(sourceOf(heard)).warnings).toEqual([
    expect.stringContaining('a.txt:1: 2 texts, such as "Where?", have no recording'),
  ])
  // A changed word breaks the link on both sides: the new text has no recording, and the old
  // recording, still at the path for "Who?", has no text.
  expect(readContent(sourceOf(heard.replace('Who', 'Whose'), recordings)).warnings).toEqual([
    expect.stringContaining('a.txt:6: "Whose?" has no recording'),
    expect.stringContaining(`${speechPath('Who?')}:1: recordings whose text is gone: 1`),
  ])
})

test('the content says in which languages it is', () => {
  const files = sourceOf('language: de => en\nder Hund => dog\ndie Katze => cat')
  expect(topicIn(files).languages).toEqual({ front: 24, back: 16 })
  // The language of the outline holds for topics without a language line of their own.
  const german = new Map([
    ...sourceOf(good),
    ['outline.md', `language: de\n${files.get('outline.md')}`],
  ])
  expect(topicIn(german).languages).toEqual({ front: 24, back: 24 })
  expect(() => readContent(sourceOf(`language: german\n${good}`))).toThrow(
    'a.txt:1: unknown language',
  )
})

test('answers can be typed with an article of their language', () => {
  const files = sourceOf('language: en => fr\nheart => cœur\ntree => arbre')
  const { cards } = toRecords(readContent(files), files)
  // The article follows the language of the answers, French, and not that of the questions. The "
  // / " shows that another accepted form comes after it.
  expect(cards[0]!.code).toContain('le cœur / ')
  expect(cards[1]!.code).toContain("l'arbre")
})

test('many questions can have the same text', () => {
  const source = sourceOf('picture: 🛑\nWhat?\n= a\n- b\n\npicture: ⛔\nWhat?\n= a\n- c')
  const { idOf } = readContent(source)
  // The name is made of the topic's path and the question's key. With equal keys, both questions
  // would share one id.
  const ids = topicIn(source).questions.map(({ key }) => idOf(`card/a.txt/${key}`))
  expect(new Set(ids).size).toBe(2)
})

test('reads lists of cards that are only asked in some games', () => {
  const source = sourceOf('type: spelling\n🐙 => octopus\nid: hot\nnot hot => cold\n~ kold')
  // A front that is just an emoji becomes the picture and leaves the text empty, but still serves
  // as the key. The second card has the id from the line above it as its key, instead of its text.
  expect(topicIn(source).questions).toMatchObject([
    { key: '🐙', text: '', picture: '🐙', answers: ['octopus'], games: [4] },
    { key: 'hot', text: 'not hot', answers: ['cold'], variants: ['kold'], games: [4] },
  ])
})

test('reads sentences to put in order, and the other orders that are right', () => {
  const source = sourceOf('type: order\nIt ___ now. => rains\n~ Now it rains.\n! A change.')
  // The variant has the words of "It rains now." in another order, and a capital in another place.
  expect(topicIn(source).questions).toMatchObject([
    { text: 'It ___ now.', answers: ['rains'], variants: ['Now it rains.'], games: [5] },
  ])
  // Nobody types them, also beside questions with choices.
  const mixed = sourceOf(`${good}\n\ntype: order\nIt ___ now. => rains, or not`)
  // In a list of ordinary cards, an answer like this beside questions with choices is a mistake,
  // as "b, c or d" in the table shows.
  expect(readContent(mixed).warnings).toEqual([])
  const wrong = sourceOf('type: order\nIt ___ now. => rains\n~ Now it snows.')
  expect(() => readContent(wrong)).toThrow('a.txt:2: "Now it snows." has other words')
})
