import { createHash } from 'node:crypto'
import { gzipSync } from 'node:zlib'
import { Card, CardData, Topic } from '../src/model/records'
import { databasePlans } from '../src/storage/databases'
import type { Manifest } from '../src/storage/packed'
import { readContent } from './content'
import { addTable, buildDatabase } from './database'
import type { Files } from './files'
import { toRecords } from './records'
import { fillVocabulary, readWordLists } from './vocabulary'

const wordFile = 'vocabulary.txt'

/** The ready-made databases, by file name. */
export function packAll(files: Files): Map<string, Buffer> {
  const { topics, lists, cards } = toRecords(readContent(files), files)
  const words = readWordLists(wordFile, files)
  return new Map([
    [
      databasePlans.content.file,
      buildDatabase(database => {
        addTable(database, 'Card', Card, cards)
        addTable(database, 'Topic', Topic, topics)
        addTable(database, 'CardData', CardData, lists)
      }),
    ],
    [
      databasePlans.vocabulary.file,
      buildDatabase(database => fillVocabulary(database, words, files)),
    ],
  ])
}

/** What the app fetches from its folder `content/`: the list of databases, and each of them compressed. */
export function packForApp(files: Files): Map<string, Buffer> {
  const packed = new Map<string, Buffer>()
  const databases = [...packAll(files)].map(([file, bytes]) => {
    // Not ".gz": some servers have the browser unpack such a file, and the app would do it again.
    const url = `${file}.packed`
    packed.set(url, gzipSync(bytes, { level: 9 }))
    const version = createHash('sha256').update(bytes).digest('hex').slice(0, 16)
    return { file, version, url, size: bytes.length }
  })
  const manifest: Manifest = { databases }
  return packed.set('manifest.json', Buffer.from(JSON.stringify(manifest)))
}
