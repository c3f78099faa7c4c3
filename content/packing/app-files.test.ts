/*
 * Packs the shared source once, opens two of the resulting databases in memory and checks them the
 * way the app would read them. `beforeAll` fills the variables below and splits the Topic table
 * into lessons, categories and the remaining topics; the tests share these lists and must leave
 * them unchanged. Media and pictures aren't part of `packAll`, so the tests on them call their
 * makers directly. Where a rule needs special input, a test reads another edition or packs a small
 * or altered source of its own.
 */
import Database from 'better-sqlite3'
import { unzipSync } from 'fflate'
import { beforeAll, expect, test } from 'vitest'
import { wordSound } from '../../shared/basics/media'
import { EditionConfig } from '../../shared/editions/config'
import * as editions from '../../shared/editions/editions'
import { spokenText } from '../../shared/learning/cards'
import { speechPath } from '../../shared/learning/speech'
import { lookOf } from '../../shared/learning/topic-look'
import { spelling, typedQuestion } from '../../shared/questions/kinds/spelling'
import { spellingsOf } from '../../shared/questions/parts/typed'
import { Card, CardData, Course, DocumentInfo, Topic } from '../../shared/records'
import { TopicType } from '../../shared/records/codes'
import { fromRow, selectRows, type Value } from '../../shared/records/row'
import { withoutArticle } from '../../shared/texts/articles'
import { languages } from '../../shared/texts/languages'
import { editionFolder, readFiles, sourceFolder } from '../files/files'
import { playNotes } from '../files/melody'
import { withParts } from '../questions/question'
import { readContent } from '../reading/content'
import categoryNames from '../tables/category-names.json'
import { packAll, topicPictures } from './app-files'
import { toFirstContent } from './first-content'
import { makeMedia, makeWordMedia } from './media'
import { toRecords } from './topic-records'

const files = readFiles(sourceFolder)
/**
 * Typed as `unknown` so that `includes` takes the type of a card or topic without a cast.
 */
const taskTypes: unknown[] = [TopicType.speaking, TopicType.writing]
let packed: Map<string, Buffer>
let cards: Card[]
let topics: Topic[]
let lists: CardData[]
let courses: Course[]
let lessons: Topic[]
let categories: Topic[]
let documents: DocumentInfo[]
let words: Database.Database

// Packing everything is slow, so this hook may take 60 seconds. The file names must be those in
// `packedPlans`, which are the keys of the packed map.
beforeAll(() => {
  packed = packAll(files)
  const content = new Database(packed.get('vek_1.1.6.sqlite'))
  // `raw()` returns each row as an array of values, which `fromRow` turns back into a record. The
  // query and the conversion must get the same record type, as the columns are matched by it.
  const read = <T extends object>(table: string, type: Parameters<typeof fromRow<T>>[0]) =>
    (content.prepare(selectRows(table, type)).raw().all() as Value[][]).map(row =>
      fromRow(type, row),
    )
  cards = read<Card>('Card', Card)
  const all = read<Topic>('Topic', Topic)
  // Lessons, categories and topics with cards share one table. Only a lesson has the id of a
  // course here; the others hold '-1'.
  lessons = all.filter(({ courseId }) => courseId !== '-1')
  categories = all.filter(({ type }) => type === TopicType.own)
  topics = all.filter(topic => !lessons.includes(topic) && !categories.includes(topic))
  courses = read<Course>('Course', Course)
  documents = read<DocumentInfo>('DocumentInfo', DocumentInfo)
  lists = read<CardData>('CardData', CardData)
  words = new Database(packed.get('language_1.1.6.db'))
}, 60_000)

// The manifest's version of a database is a hash of its bytes, so bytes that changed by themselves
// would look like new content.
test('the same source gives the same files', () => {
  const again = packAll(files)
  for (const [file, bytes] of packed) expect(again.get(file)!.equals(bytes), file).toBe(true)
})

// `readContent` returns its warnings instead of throwing them, and packing doesn't look at them.
// Here they fail, separately for each edition.
test.each(Object.values(editions))('$appName has no bad style, and loses no progress', edition => {
  const { warnings } = readContent(readFiles(editionFolder(edition)))
  expect(warnings).toEqual([])
})

test('every topic leads to its cards, and every card belongs to a topic or a passage', () => {
  // The app's id stands for the root, so topics at the top of the tree have a valid parent too.
  const topicIds = new Set([EditionConfig.appId, ...topics.map(({ id }) => id)])
  const listOf = new Map(lists.map(list => [list.id, list.cardIds]))
  const cardById = new Map(cards.map(card => [card.id, card]))
  const reached = new Set<string>()
  // Follows cards down through the parts of passages. The parent of a part is the passage, not the
  // topic, so the expected parent changes at each level. `reached` is a set, so a card that
  // several topics lead to counts once.
  const reach = (ids: readonly string[], parentId: string) => {
    for (const id of ids) {
      const card = cardById.get(id)
      expect(card?.parentId, id).toBe(parentId)
      reached.add(id)
      reach(card!.childIds, id)
    }
  }
  for (const topic of topics) {
    if (topic.id !== EditionConfig.appId) expect(topicIds, topic.name).toContain(topic.parentId)
    // The ids in a topic's `childIds` are those of card lists. With lists of 10 and 5 cards,
    // `totalCardNum` must be 15; parts of passages aren't counted, since only `reach` descends to
    // them.
    const cardIds = topic.childIds.flatMap(parentId => listOf.get(parentId)!)
    expect(cardIds.length, topic.name).toBe(topic.totalCardNum)
    for (const parentId of topic.childIds) reach(listOf.get(parentId)!, parentId)
  }
  // Each reached id was found among the cards, so equal numbers mean that no card is left over.
  expect(reached.size).toBe(cards.length)
})

test('courses lead to lessons, and these to topics and documents that are there', () => {
  // Sorted because only membership matters. Duplicates stay in, so a lesson listed by two courses
  // makes the comparison fail.
  const idsOf = (records: readonly { id?: string }[]) => records.map(({ id }) => id).sort()
  expect(courses.length).toBeGreaterThanOrEqual(3)
  expect(courses.flatMap(({ lessonIds }) => lessonIds).sort()).toEqual(idsOf(lessons))
  expect(categories.flatMap(({ childIds }) => childIds).sort()).toEqual(idsOf(courses))
  // A lesson may only send learners to topics that have at least one card.
  const withCards = new Set(
    topics.filter(({ totalCardNum }) => totalCardNum > 0).map(({ id }) => id),
  )
  for (const { name, childIds } of lessons) {
    for (const id of childIds) expect(withCards, name).toContain(id)
  }
  // Several lessons may use the same document, which is packed once, so repeated ids are dropped
  // before comparing.
  const used = new Set(lessons.flatMap(({ documentIds }) => documentIds))
  expect([...used].sort()).toEqual(idsOf(documents))
})

test('topics have the colour of their subject, and a picture that is packed', () => {
  // Looks are compared between topics and not with fixed values, so a new palette or drawing
  // doesn't break the test.
  const named = (name: string) => topics.find(topic => topic.name === name)!
  const lookIn = (name: string) => lookOf(named(name))
  expect(lookIn('Currencies of Europe').color).toBe(lookIn('Geography').color)
  expect(lookIn('Currencies of Europe').picture).toBe(lookIn('Money').picture)
  expect(lookIn('Capitals').picture).not.toBe(lookIn('Geography').picture)
  const pictures = topicPictures(readContent(files), files)
  const shown = topics.filter(({ avatar }) => avatar).map(topic => lookOf(topic).picture)
  // Without a minimum, the loop below would also pass if no topic had a picture.
  expect(shown.length).toBeGreaterThan(50)
  for (const picture of shown) expect(pictures.get(picture)?.toString(), picture).toMatch(/<svg/)
})

test('recordings lie where their cards look for them, and in the archive of their topic', () => {
  const media = makeMedia(readContent(files), files)
  const heard = cards.filter(({ frontSound }) => frontSound)
  expect(heard.length).toBeGreaterThan(0)
  // The description of a topic is JSON that names its archive. Names inside the archive are
  // relative to the folder the archive lies in: for `sound/a.zip`, the recording `sound/a/1.mp3`
  // is the entry `a/1.mp3`. The single file and the archived copy must have the same bytes.
  for (const { frontSound, parentId } of heard) {
    const { description } = topics.find(({ id }) => id === parentId)!
    const { audio } = JSON.parse(description)
    const inside = frontSound.slice(audio.lastIndexOf('/') + 1)
    const copy = unzipSync(media.get(audio)!)[inside]!
    expect(media.get(frontSound)!.equals(copy), frontSound).toBe(true)
  }
})

test('what is heard has a recording where the app looks for it, and in an archive', () => {
  const exam = readFiles(editionFolder(editions.listening))
  const content = readContent(exam)
  // Recordings of the listening edition are joined with those of the shared words, which are made
  // with speech as for a listening edition.
  const media = new Map([...makeMedia(content, exam), ...makeWordMedia(files, true)])
  // Each archive is unzipped once here, because the loops below look up many entries.
  const archives = new Map(
    [...media].flatMap(([path, bytes]) => (/\.zip$/.test(path) ? [[path, unzipSync(bytes)]] : [])),
  )
  const findPacked = (path: string, archive: string) =>
    archives.get(archive)?.[path.slice(archive.lastIndexOf('/') + 1)]
  // These hide the shared variables of the same name: the cards must come from the listening
  // edition, not from the shared source.
  const { cards, topics } = toRecords(content, exam)
  // `spokenText` in `frontSound` is a marker, not a path. The path of such a recording is worked
  // out from the text of the card.
  const heard = cards.filter(({ frontSound }) => frontSound === spokenText)
  expect(heard.length).toBeGreaterThan(40)
  for (const { frontText, parentId } of heard) {
    const { speech } = JSON.parse(topics.find(({ id }) => id === parentId)!.description)
    const path = speechPath(frontText)
    expect(media.get(path)!.equals(findPacked(path, speech)!), frontText).toBe(true)
  }
  // A word's parent is its list, and the parent of that list is its group. The archives are named
  // after the group, so one archive serves several lists.
  const rows = words.prepare(
    `SELECT Language_16.mediaId, word, sample, Category.parentId AS category FROM Language_16
     JOIN Category ON categoryId = Language_16.parentId AND languageId = 16`,
  )
  for (const { category, mediaId, sample, word } of rows.all() as Record<string, string>[]) {
    const path = wordSound(`${mediaId}.mp3`)
    // For words only the presence in the archive is checked, first of the word itself, then of its
    // example sentence.
    expect(findPacked(path, wordSound(`${category}.zip`)), word).toBeDefined()
    expect(findPacked(speechPath(sample!), `speech/words-${category}.zip`), sample).toBeDefined()
  }
})

test('notes have their pitch', () => {
  const [low, high] = ['A4', 'A5'].map(note => {
    // The samples start after the 44 bytes of the WAV header. Copying into a new `Uint8Array`
    // gives a buffer that starts with them; the `buffer` of a Node Buffer may be a larger shared
    // one, in which the offset would be lost.
    const samples = new Int16Array(new Uint8Array(playNotes(note).subarray(44)).buffer)
    // A wave crosses zero upwards once in each period. The first sample has none before it, so it
    // never counts.
    const upwards = samples.filter((sample, index) => sample >= 0 && samples[index - 1]! < 0)
    // Dividing by the length in seconds gives hertz: 440 crossings in 11,025 samples are 440 Hz.
    return upwards.length / (samples.length / 11_025)
  })
  // A precision of -1 allows a difference of less than 5 Hz, and the 1 below one of less than
  // 0.05. An octave doubles the frequency.
  expect(low).toBeCloseTo(440, -1)
  expect(high! / low!).toBeCloseTo(2, 1)
})

test('every question can be asked', () => {
  // Collects the faulty cards instead of stopping at the first, so a failure shows them all.
  const wrong = cards.filter(card => {
    // A card has either several answers in `backTexts` or a single one in `backText`. If both are
    // empty, the empty string gets into the choices and fails the check for answers.
    const answers = card.backTexts.length ? card.backTexts : [card.backText]
    const choices = [...answers, ...card.multiChoices]
    // Speaking and writing tasks and passages needn't have an answer to choose or type, so only
    // their front is checked.
    const isTask = taskTypes.includes(card.type) || card.hasChild === 1
    const isAsked = Boolean(card.frontText || card.frontImage.startsWith('data:image/svg+xml,'))
    // No choice may be empty, and none may appear twice, not even a wrong one that equals an
    // answer.
    const isAnswered = choices.every(Boolean) && new Set(choices).size === choices.length
    return !isAsked || !(isTask || isAnswered)
  })
  expect(wrong).toEqual([])
})

test('the first screen of content with a single tab has all its topics', () => {
  // "B" has no file and only groups "C", yet must be there, or "C" would have no parent to show
  // it. Topics come in the order of the outline, each before those below it.
  const own = new Map([
    ['outline.md', '# Mine (tests)\n- [A](a.txt)\n- B\n  - [C](c.txt)'],
    ['a.txt', 'One?\n= 1\n- 2'],
    ['c.txt', 'Two?\n= 2\n- 1'],
  ])
  const { topics } = toFirstContent(toRecords(readContent(own), own))
  expect(topics.map(({ name }) => name)).toEqual(['Mine', 'A', 'B', 'C'])
})

test('nobody can guess numbers from their order: the right one is often the largest or smallest', () => {
  // Takes the number at the start, after at most one of the known openings: "About 1,200 km" gives
  // 1200 and "−5 °C" gives -5, once the typographic minus is replaced. Other texts give NaN.
  const numberIn = (text: string) =>
    Number(
      /^(?:About |At |In |£)?([−\d][\d,.]*)/.exec(text)?.[1]?.replace(/,/g, '').replace('−', '-'),
    )
  const ranks = [0, 0, 0, 0]
  for (const [source, { questions }] of readContent(files).topics) {
    // Generated topics are left out, so only written questions are counted.
    if (source.startsWith('generated:')) continue
    for (const { answers, wrong } of withParts(questions)) {
      // Without any answer, `right` would be undefined or a wrong choice; the NaN check and the
      // limit of exactly three others keep out what can't be ranked.
      const [right = NaN, ...others] = [...answers, ...wrong].map(numberIn)
      if (answers.length > 1 || others.length !== 3 || [right, ...others].some(Number.isNaN))
        continue
      // The index is the number of wrong choices below the right one: 30 among 10, 20 and 40
      // counts at index 2.
      ranks[others.filter(other => other < right).length]!++
    }
  }
  const total = ranks.reduce((sum, count) => sum + count)
  expect(total).toBeGreaterThan(50)
  // Each of the four places must hold more than a tenth: with 200 questions, more than 20. An even
  // spread would give 50.
  for (const count of ranks) expect(count / total).toBeGreaterThan(0.1)
})

test('a question that can come with a single answer speaks of no others', () => {
  const alone = [...readContent(files).topics.values()].flatMap(({ questions }) =>
    questions.filter(({ answers, wrong }) => answers.length === 1 && wrong.length),
  )
  // Makes sure that the filter still finds questions, as the next check would pass on an empty
  // list.
  expect(alone.length).toBeGreaterThan(500)
  expect(alone.map(({ text }) => text).filter(text => /\bof these\b/.test(text))).toEqual([])
})

test('accepts what people rightly type instead of the answer', () => {
  // Takes the first card with this front text. If `judge` gives no verdict the result is
  // undefined, which fails for `true` and for `false` alike.
  const accepts = (frontText: string, typed: string) => {
    const card = cards.find(card => card.frontText === frontText)!
    return spelling.judge(typedQuestion(card), { text: typed, isSent: true })?.right
  }
  expect(accepts('easy', 'hard')).toBe(true)
  // A wrong word must still be refused, or a judge that accepts everything would pass.
  expect(accepts('easy', 'hot')).toBe(false)
  expect(accepts('a very tall building', 'a skyscraper')).toBe(true)
  expect(accepts('Please ___ the door because it is cold outside', 'Shut')).toBe(true)
  expect(accepts('United States', 'Washington')).toBe(true)
  // The last three leave out capitals, punctuation, hyphens or accents.
  expect(accepts('Antigua and Barbuda', "st john's")).toBe(true)
  expect(accepts('Haiti', 'Port au Prince')).toBe(true)
  expect(accepts('Brazil', 'Brasilia')).toBe(true)
})

test('there is enough to study, of every kind', () => {
  const plain = cards.filter(({ type, hasChild }) => !taskTypes.includes(type) && !hasChild)
  // Digits, letters and spaces only, so neither a sentence with a question mark nor a gap with
  // underscores counts as spelling.
  const isSpelling = ({ frontText, backText, multiChoices }: Card) =>
    !multiChoices.length && /^[a-z0-9 ]+$/i.test(frontText) && backText.split(' ').length <= 3
  expect(plain.length).toBeGreaterThanOrEqual(2000)
  expect(lists.length).toBeGreaterThanOrEqual(60)
  expect(topics.filter(({ contents }) => contents.length).length).toBeGreaterThanOrEqual(5)
  // Compared as whole sets: a type that disappears fails, and so does a new one that isn't listed
  // here.
  expect(new Set(topics.map(({ type }) => type))).toEqual(new Set([0, 1, 2, 3, 11, ...taskTypes]))
  // The kinds may overlap. A card with several answers and wrong choices counts for both.
  const kinds = {
    several: plain.filter(({ backTexts }) => backTexts.length > 1),
    choice: plain.filter(({ multiChoices }) => multiChoices.length),
    spelling: plain.filter(isSpelling),
    gap: plain.filter(card => card.frontText.includes('___') && !card.multiChoices.length),
    passage: cards.filter(({ hasChild }) => hasChild),
    speaking: cards.filter(({ type }) => type === TopicType.speaking),
    writing: cards.filter(({ type }) => type === TopicType.writing),
    sentence: plain.filter(({ gameTypes }) => gameTypes.includes(5)),
  }
  for (const [kind, found] of Object.entries(kinds)) {
    expect(found.length, kind).toBeGreaterThanOrEqual(15)
  }
})

test('every language has most words, each in a group that shows it, and none twice', () => {
  // `pluck()` returns only the first column, so each query must select the wanted value first.
  const read = (sql: string, ...values: unknown[]) =>
    words
      .prepare(sql)
      .pluck()
      .all(...values) as string[]
  const total = read('SELECT mediaId FROM Picture').length
  for (const { languageId, languageName, languageCode } of languages) {
    // Each join drops words that lack an English word, a picture, a list, a group at the top or an
    // entry among the cards of the list. The quotes in the pattern keep the id 12 from matching
    // "112". The table name is part of the text because SQL can't bind names.
    const known = read(
      `SELECT word.word FROM Language_${languageId} AS word
        JOIN Language_16 AS english ON english.mediaId = word.mediaId
        JOIN Picture ON Picture.mediaId = word.mediaId
        JOIN Category AS list ON list.categoryId = word.parentId AND list.languageId = ?
        JOIN Category AS top ON top.categoryId = list.parentId AND top.languageId = list.languageId
        JOIN CardData ON CardData.id = list.categoryId
        WHERE top.parentId = 0 AND cardIds LIKE '%"' || word.mediaId || '"%'`,
      languageId,
    )
    // The same number as in the whole table means that the joins neither dropped a word nor
    // repeated one.
    expect(known.length, languageName).toBe(read(`SELECT word FROM Language_${languageId}`).length)
    expect(known.length / total, languageName).toBeGreaterThan(languageCode === 'tl' ? 0.5 : 0.7)
    // Learners couldn't tell apart, nor type, what differs only in signs that people leave out.
    const spelled = new Set(known.map(word => spellingsOf(word, languageId)[0]))
    expect(spelled.size, languageName).toBe(known.length)
  }
})

test('no word is offered as a wrong choice that would be right when typed', () => {
  for (const { languageId, languageName } of languages) {
    // The condition on the language belongs to the join: in a WHERE it would drop words without
    // synonyms. For these, `ifnull` puts the word itself in place of the list.
    const rows = words
      .prepare(
        `SELECT word, ifnull(words, word) AS others FROM Language_${languageId} AS word
          LEFT JOIN Synonym ON Synonym.mediaId = word.mediaId AND languageId = ${languageId}`,
      )
      .all() as { word: string; others: string }[]
    const spelled = (text: string) => spellingsOf(text, languageId)
    // Learners may type an article, and leave it out.
    const bare = (text: string) => spelled(withoutArticle(text, languageId))
    const choices = rows.map(({ word }) => ({ word, listed: spelled(word), typed: bare(word) }))
    // Reports a choice that matches a right answer once articles are dropped, but not as listed.
    // In French, "le livre" and "la livre" would be such a pair: someone who types "livre" could
    // mean either.
    const offered = rows.flatMap(({ word, others }) => {
      const right = [word, ...others.split(' / ')]
      const [listed, typed] = [spelled, bare].map(read => new Set(right.flatMap(read)))
      return choices
        .filter(each => each.typed.some(text => typed!.has(text)))
        .filter(each => !each.listed.some(text => listed!.has(text)))
        .map(each => `${word}: ${each.word}`)
    })
    expect(offered, languageName).toEqual([])
  }
})

test('each group of words has a name in the same languages', () => {
  const groups: Record<string, string>[] = Object.values(categoryNames)
  // The group `person` is the measure: a missing language fails just like an additional one.
  for (const names of groups) {
    expect(Object.keys(names).sort()).toEqual(Object.keys(categoryNames.person).sort())
  }
})

test('each English word is packed with its pronunciation and an example', () => {
  const rows = words.prepare('SELECT word, phoneme, sample FROM Language_16').all() as {
    word: string
    phoneme: string | null
    sample: string | null
  }[]
  expect(rows.filter(({ phoneme, sample }) => !phoneme || !sample)).toEqual([])
  expect(rows.find(({ word }) => word === 'dog')?.phoneme).toBe('noun /dɒɡ/')
  expect(rows.find(({ word }) => word === 'run')?.phoneme).toBe('verb /rʌn/')

  const hints = 'vocabulary-hints.txt'
  // Removes the line of "cat" and keeps word and pronunciation of "dog" but changes its example.
  // Both messages are expected from the same source, so packing has to gather the problems before
  // it throws.
  const changed = files
    .get(hints)!
    .replace(/^cat .*\n/m, '')
    .replace(/^(dog \/.+\/) .*$/m, '$1 It barks.')
  const pack = () => packAll(new Map([...files, [hints, changed]]))
  expect(pack).toThrow('"cat" has no line')
  expect(pack).toThrow('the example doesn\'t use "dog"')
})

test('words are the usual ones, not captions of the pictures', () => {
  // Words of different languages belong together by the `mediaId` of their picture. A missing
  // translation gives null, an unknown English word undefined, and both fail the comparison.
  const wordFor = (languageId: number, english: string) =>
    words
      .prepare(
        `SELECT word.word FROM Language_16 AS english
          LEFT JOIN Language_${languageId} AS word USING(mediaId) WHERE english.word = ?`,
      )
      .pluck()
      .get(english)
  expect(['ladybird', 'lift', 'aubergine', 'dice', 'sheep'].map(word => wordFor(16, word))).toEqual(
    ['ladybird', 'lift', 'aubergine', 'dice', 'sheep'],
  )
  // Compares only the start, as a language code may be longer than two letters.
  const [french, german, russian] = ['fr', 'de', 'ru'].map(
    code => languages.find(({ languageCode }) => languageCode.startsWith(code))!.languageId,
  )
  expect(wordFor(french!, 'lion')).toBe('lion')
  expect(wordFor(german!, 'star')).toBe('Stern')
  expect(wordFor(russian!, 'water')).toBe('вода')
})
