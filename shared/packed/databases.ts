import { EditionConfig } from '../editions/config'
import { Card, CardData, Course, DocumentInfo, News, Topic } from '../records'
import type { RecordType } from '../records/record'

export interface DatabasePlan {
  readonly file: string
  /** The file is delivered with the app, and replaced when there is a newer one. */
  readonly packed?: true
  readonly tables: Readonly<Record<string, RecordType>>
  /** Indexes in addition to the primary key. */
  readonly indexes?: Readonly<Record<string, string>>
}

/** The databases that are delivered with the app. The versions in their names aren't the app's, and stay. */
export const packedPlans = {
  /** The edition's topics and cards, including updates from the service. */
  content: {
    file: `${EditionConfig.appName.replaceAll(' ', '_').toLowerCase()}_1.1.6.sqlite`,
    packed: true,
    tables: { Card, Topic, CardData, Course, DocumentInfo, News },
    indexes: { CardParent: 'Card(parentId)' },
  },
  /** Words by category and language; read-only. */
  vocabulary: { file: 'language_1.1.6.db', packed: true, tables: {} },
  /** Translations for words in the content, for learners who look them up. */
  dictionary: { file: 'dictionary_1.1.6.db', packed: true, tables: {} },
} as const satisfies Record<string, DatabasePlan>

/** The list of databases that are delivered with the app, from `content/manifest.json`. */
export interface Manifest {
  readonly databases: readonly PackedDatabase[]
}

export interface PackedDatabase {
  /** The database's file name, such as "vek_1.1.6.sqlite". */
  readonly file: string
  /** Changes only when the content changes. */
  readonly version: string
  /** The size in bytes. */
  readonly size: number
}
