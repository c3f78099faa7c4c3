/*
 * Joins the records of all modules into one list; a module's other runtime exports would end up in
 * it too.
 */
import * as cards from './cards'
import * as catalogue from './catalogue'
import * as classes from './classes'
import * as others from './others'
import type { RecordType } from './record'
import * as settings from './settings'
import * as social from './social'
import * as statistics from './statistics'
import * as topics from './topics'
import * as users from './users'
import * as waiting from './waiting'
import * as words from './words'

/**
 * `languageWords` is itself a list. Left among the others, it would become a single nested entry,
 * as `flatMap` only flattens one level.
 */
const { languageWords, ...otherWords } = words
const groups = [
  cards,
  catalogue,
  classes,
  others,
  settings,
  social,
  statistics,
  topics,
  users,
  waiting,
  otherWords,
]

/** All types of records. The message format and the tests use this list. */
export const allRecords: readonly RecordType[] = [
  ...groups.flatMap((group): RecordType[] => Object.values(group)),
  ...languageWords,
]
