/*
 * Reads the picture lists of the vocabulary file, checks them and joins them with the hints for
 * their English words. readVocabulary reads the lists first, because readWordHints has to know
 * which words need a hint. englishWords later goes from picture to word to hint to give one flat
 * list. Ids are not written in the file but derived from the pictures and from the order of the
 * groups.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { type Files, writtenLines } from '../files/files'
import { Mistakes } from '../files/mistakes'
import { codePoints, findDrawing, findPicture } from '../files/pictures'
import { wordsFor } from './picture-words'
import { readWordHints, type WordHint } from './word-hints'

export const wordFile = 'vocabulary.txt'

/** Some words of a group, as pictures. */
export interface WordList {
  id: number
  groupId: number
  group: string
  /** The emoji of the group. */
  groupPicture: string
  pictures: string[]
  line: number
}

export interface Vocabulary {
  lists: readonly WordList[]
  /** By English word. */
  hints: ReadonlyMap<string, WordHint>
}

export function readVocabulary(files: Files): Vocabulary {
  const lists = readWordLists(files)
  return { lists, hints: readWordHints(files, new Set(inEnglish(lists).values())) }
}

/**
 * wordsFor drops a listed word that two of the given pictures share, so the pictures of all lists
 * are passed together.
 */
const inEnglish = (lists: readonly WordList[]) =>
  wordsFor(
    'en-US',
    lists.flatMap(({ pictures }) => pictures),
  )

/** The names of the groups, by language. */
export const groupNames: Readonly<Record<string, Readonly<Record<string, string>>>> = JSON.parse(
  readFileSync(new URL('../tables/category-names.json', import.meta.url), 'utf8'),
)

/**
 * A heading needs both the group and its emoji, as in "[animals] 🦁". Without the emoji, the line
 * is taken for a list of pictures.
 */
const groupLine = /^\[(\w+)\] (\S+)$/

function readWordLists(files: Files): WordList[] {
  const mistakes = new Mistakes()
  const lists: WordList[] = []
  const seen = new Map<string, number>()
  const headings = new Map<string, number>()
  let [group, groupPicture] = ['', '']
  for (const { content, line } of writtenLines(files.get(wordFile) ?? '')) {
    const wrong = (reason: string) => mistakes.add(wordFile, line, reason)
    const heading = groupLine.exec(content)
    if (heading) {
      ;[, group = '', groupPicture = ''] = heading
      if (!(group in groupNames)) wrong(`unknown group "${group}"`)
      if (!findDrawing(files, groupPicture)) wrong(`${groupPicture} has no picture`)
      headings.set(groupPicture, line)
      continue
    }
    const pictures = content.split(/\s+/)
    const words = wordsFor('en-US', pictures)
    // The id of a list comes from the first character of its first picture. "owl.svg" would give
    // 1000111, the same as any other file name that starts with "o".
    if (isFile(pictures[0]!)) wrong('a list has to begin with an emoji')
    for (const picture of pictures) {
      const earlier = seen.get(picture)
      if (earlier) wrong(`${picture} is already in line ${earlier}`)
      if (!words.has(picture)) wrong(`${picture} has no name`)
      if (!findPicture(files, picture)) wrong(`${picture} has no picture`)
      seen.set(picture, line)
    }
    const ids = { id: listIdOf(pictures), groupId: groupIdOf(group) }
    lists.push({ ...ids, group, groupPicture, pictures, line })
  }
  // This has to wait until all lines are read, since the picture may turn up in a list far below
  // its heading.
  for (const [picture, line] of headings) {
    // The group's picture stands above its questions.
    if (seen.has(picture)) mistakes.add(wordFile, line, `${picture} would give away its own word`)
  }
  mistakes.throwIfAny()
  return lists
}

/** It depends on the first picture of the list, so that it doesn't change when lists are added. */
const listIdOf = ([first = '']: readonly string[]) => 1_000_000 + codePoints(first)[0]!

/**
 * Counts in hundreds by the position in the table of names, so moving a group there changes its
 * id.
 */
const groupIdOf = (group: string) => (Object.keys(groupNames).indexOf(group) + 1) * 100

/**
 * Pictures are emojis or names of SVG files. For a file, mediaIdOf adds 32 bits of a hash to 2 **
 * 50, which stays below 2 ** 53 and is therefore still exact as a number.
 */
const isFile = (picture: string) => picture.endsWith('.svg')

/** An id that depends only on the picture, since words and learners' progress refer to it. */
export const mediaIdOf = (picture: string) =>
  isFile(picture)
    ? 2 ** 50 + createHash('sha256').update(picture).digest().readUInt32BE()
    : codePoints(picture)
        .filter(point => point !== 0xfe0f && point !== 0x200d)
        .reduce((id, point) => id * 2 ** 21 + point, 0)

/** The English words, each with its example. */
export function englishWords({ hints, lists }: Vocabulary) {
  const words = inEnglish(lists)
  // The words come from the same call on the same lists that readVocabulary used for the hints, so
  // the words found here are also keys there.
  return lists.flatMap(({ groupId, line, pictures }) =>
    pictures.map(picture => {
      const word = words.get(picture)!
      const example = hints.get(word)!.sample
      return { word, example, mediaId: mediaIdOf(picture), groupId, line }
    }),
  )
}
