/*
 * Turns the source files of an edition into the files that the app loads: three databases, their
 * manifest, the first content as JSON, and recordings. The content is made into records first, and
 * `packDatabases` then fills the databases from them. `packAll` gives the databases alone,
 * `packForApp` everything under its path. Both return the bytes in a map and leave storing them to
 * the caller.
 */
import { createHash } from 'node:crypto'
import {
  Card,
  CardData,
  Course,
  DocumentInfo,
  News,
  Topic,
  VideoScenario,
} from '../src/model/records'
import { databasePlans } from '../src/storage/databases'
import type { Manifest } from '../src/storage/packed'
import { type Content, readContent } from './content'
import { toCourseRecords } from './course-records'
import { addTable, buildDatabase } from './database'
import { fillDictionary } from './dictionary'
import { type Files, readFiles, sharedFolder } from './files'
import { toFirstContent } from './first'
import { makeMedia } from './media'
import { type ContentRecords, toRecords } from './records'
import { fillVocabulary, readWordLists } from './vocabulary'
import { readWordHints } from './word-hints'

const wordFile = 'vocabulary.txt'
const hintFile = 'vocabulary-hints.txt'

/** Builds all databases, by file name. */
export function packAll(files: Files): Map<string, Buffer> {
  const content = readContent(files)
  return packDatabases(content, toRecords(content, files), files)
}

function packDatabases(
  content: Content,
  { topics, lists, cards }: ContentRecords,
  files: Files,
): Map<string, Buffer> {
  const classes = toCourseRecords(content, files)
  // An edition without its own word lists uses the shared ones.
  const wordFiles = files.has(wordFile) ? files : readFiles(sharedFolder)
  const words = readWordLists(wordFile, wordFiles)
  // Hints come from the same place as the words, so an edition with its own word list doesn't fall
  // back on the shared hints.
  const hints = readWordHints(hintFile, wordFiles, words)
  return new Map([
    [
      databasePlans.content.file,
      buildDatabase(database => {
        addTable(database, 'Card', Card, cards)
        // Lessons and categories of courses are topics too, and share the table with those of the
        // content.
        addTable(database, 'Topic', Topic, [...topics, ...classes.topics])
        addTable(database, 'CardData', CardData, lists)
        addTable(database, 'Course', Course, classes.courses)
        addTable(database, 'DocumentInfo', DocumentInfo, classes.documents)
        addTable(database, 'News', News, classes.news)
        // Without videos the table isn't added, so code that reads this database can't count on
        // it.
        if (classes.videos.length)
          addTable(database, 'VideoScenario', VideoScenario, classes.videos)
      }),
    ],
    [
      databasePlans.vocabulary.file,
      buildDatabase(database => fillVocabulary(database, words, hints, wordFiles)),
    ],
    [databasePlans.dictionary.file, buildDatabase(fillDictionary)],
  ])
}

/**
 * All files for the app, by path: the databases with their manifest, and recordings. `first.json` is
 * included in the app's script.
 */
export function packForApp(content: Content, files: Files): Map<string, Buffer> {
  // Made once for both the databases and `first.json`, so that the two agree.
  const records = toRecords(content, files)
  // The same list serves the manifest and the files below, so the manifest describes exactly the
  // bytes that are delivered.
  const databases = [...packDatabases(content, records, files)]
  const manifest: Manifest = {
    databases: databases.map(([file, bytes]) => {
      // The version depends on nothing but the bytes: an identical database keeps it, and a
      // changed one gets another. The 16 hexadecimal digits are the first 64 bits of the hash.
      const version = createHash('sha256').update(bytes).digest('hex').slice(0, 16)
      // The name is given without the `content/` folder under which the file is placed below.
      return { file, version, size: bytes.length }
    }),
  }
  return new Map([
    ['first.json', toJsonFile(toFirstContent(records))],
    ['content/manifest.json', toJsonFile(manifest)],
    ...databases.map(([file, bytes]) => [`content/${file}`, bytes] as const),
    ...[...makeMedia(content, files)].map(([path, bytes]) => [`media/${path}`, bytes] as const),
  ])
}

const toJsonFile = (content: object) => Buffer.from(JSON.stringify(content))
