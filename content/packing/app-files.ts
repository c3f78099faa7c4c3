/*
 * Turns content and its source files into the finished bytes for the app, all in memory and keyed
 * by path. Records of topics and cards are made first and handed on to the databases; courses,
 * news and vocabulary are added while packing these. Pictures and recordings are gathered
 * separately, under paths that the records refer to. `packAll` takes the short way from source
 * files to databases alone.
 */
import { createHash } from 'node:crypto'
import { isListeningEdition } from '../../shared/editions/config'
import { type Manifest, packedPlans } from '../../shared/packed/databases'
import {
  Card,
  CardData,
  Course,
  DocumentInfo,
  News,
  Topic,
  VideoScenario,
} from '../../shared/records'
import { type Files, readFiles, sharedFolder } from '../files/files'
import { findDrawing } from '../files/pictures'
import { type Content, readContent } from '../reading/content'
import { withAllBelow } from '../reading/outline'
import { readVocabulary, wordFile } from '../words/vocabulary'
import { toCourseRecords } from './course-records'
import { addTable, buildDatabase } from './database'
import { fillDictionary } from './dictionary-tables'
import { toFirstContent } from './first-content'
import { makeMedia, makeWordMedia } from './media'
import { type ContentRecords, picturePath, toRecords } from './topic-records'
import { fillVocabulary } from './vocabulary-tables'

/**
 * All files for the app, by path: the databases with their manifest, recordings and pictures. `first.json` is
 * included in the app's script.
 */
export function packForApp(content: Content, files: Files): Map<string, Buffer> {
  // Made once and used for the databases and for the first screen, so both show the same ids.
  const records = toRecords(content, files)
  const databases = [...packDatabases(content, records, files)]
  const manifest: Manifest = {
    databases: databases.map(([file, bytes]) => {
      // The first 16 hex digits depend on the bytes alone. As the same rows give the same file, a
      // database keeps its version until its content changes.
      const version = createHash('sha256').update(bytes).digest('hex').slice(0, 16)
      return { file, version, size: bytes.length }
    }),
  }
  // In a Map a later entry replaces an earlier one with the same path, so the folders keep the
  // kinds apart.
  return new Map([
    ['first.json', toJsonFile(toFirstContent(records))],
    ['content/manifest.json', toJsonFile(manifest)],
    ...databases.map(([file, bytes]) => [`content/${file}`, bytes] as const),
    ...topicPictures(content, files),
    ...[
      ...makeMedia(content, files),
      ...makeWordMedia(wordFilesOf(files), isListeningEdition()),
    ].map(([path, bytes]) => [`media/${path}`, bytes] as const),
  ])
}

/** The databases for these files, by name. */
export function packAll(files: Files): Map<string, Buffer> {
  const content = readContent(files)
  return packDatabases(content, toRecords(content, files), files)
}

function packDatabases(
  content: Content,
  { topics, lists, cards }: ContentRecords,
  files: Files,
): Map<string, Buffer> {
  const written = toCourseRecords(content, files)
  const wordFiles = wordFilesOf(files)
  const vocabulary = readVocabulary(wordFiles)
  return new Map([
    [
      packedPlans.content.file,
      buildDatabase(database => {
        addTable(database, 'Card', Card, cards)
        // Lessons and categories are topics too and go into the same table, so their ids mustn't
        // clash with those of other topics.
        addTable(database, 'Topic', Topic, [...topics, ...written.topics])
        addTable(database, 'CardData', CardData, lists)
        addTable(database, 'Course', Course, written.courses)
        addTable(database, 'DocumentInfo', DocumentInfo, written.documents)
        addTable(database, 'News', News, written.news)
        // Without videos the table itself is missing, not just empty, and a reader has to allow
        // for that.
        if (written.videos.length)
          addTable(database, 'VideoScenario', VideoScenario, written.videos)
      }),
    ],
    [
      packedPlans.vocabulary.file,
      buildDatabase(database => fillVocabulary(database, vocabulary, wordFiles)),
    ],
    [packedPlans.dictionary.file, buildDatabase(fillDictionary)],
  ])
}

/** An edition without its own word lists uses the shared ones. */
const wordFilesOf = (files: Files) => (files.has(wordFile) ? files : readFiles(sharedFolder))

/** The pictures of all topics, by path. Those of the vocabulary are named after its groups and lists. */
export function topicPictures(content: Content, files: Files): Map<string, Buffer> {
  const found = new Map<string, Buffer>()
  // A topic without a picture, or with one that has no drawing, is passed over without an error.
  for (const { picture } of withAllBelow(content.tabs)) {
    const drawn = picture && findDrawing(files, picture)
    if (drawn) found.set(picturePath(drawn.name), Buffer.from(drawn.drawing))
  }
  const wordFiles = wordFilesOf(files)
  // Lists of the same group write its picture to the same path, so it is packed once. A list is
  // shown by the first of its pictures.
  for (const { groupId, groupPicture, id, pictures } of readVocabulary(wordFiles).lists) {
    for (const [name, picture] of [
      [groupId, groupPicture],
      [id, pictures[0]!],
    ] as const) {
      const drawn = findDrawing(wordFiles, picture)
      if (drawn) found.set(picturePath(`words-${name}.svg`), Buffer.from(drawn.drawing))
    }
  }
  return found
}

const toJsonFile = (content: object) => Buffer.from(JSON.stringify(content))
