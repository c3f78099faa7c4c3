/*
 * Ties each kind of stored record to a `RecordTable` on one store, and hands these tables out only
 * once the database is up to date. Making tables and `upgrade` happen inside `setUp`, which lets
 * in one process at a time, and `upgradeRows` follows after it.
 */
import {
  Card,
  CardDaily,
  CardData,
  CardProgress,
  CardStatistic,
  CardUserStatistic,
  MyCardData,
  Note,
  Profile,
  ScoreData,
  Topic,
  TopicHistory,
  TopicProgress,
  UserSetting,
} from '../../shared/records'
import { RecordTable } from './record-table'
import type { Store } from './store'
import { upgrade, upgradeRows } from './upgrades'

/**
 * Follows from the object below, so a table added there appears here by itself.
 */
export type Tables = Awaited<ReturnType<typeof createTables>>

export async function createTables(store: Store) {
  const tables = {
    cardProgress: new RecordTable(store, CardProgress),
    boxes: new RecordTable(store, MyCardData),
    dailies: new RecordTable(store, CardDaily),
    topicProgress: new RecordTable(store, TopicProgress),
    topicHistories: new RecordTable(store, TopicHistory),
    statistics: new RecordTable(store, CardUserStatistic),
    scores: new RecordTable(store, ScoreData),
    profiles: new RecordTable(store, Profile),
    settings: new RecordTable(store, UserSetting, 'userId'),
    notes: new RecordTable(store, Note),
    // The service gives these their ids, and not only their makers read them.
    topics: new RecordTable(store, Topic, 'id', 'parentId, mark'),
    cards: new RecordTable(store, Card, 'id', 'parentId, mark'),
    cardLists: new RecordTable(store, CardData, 'id', 'parentId, mark'),
    cardStatistics: new RecordTable(store, CardStatistic, 'id', 'topicId'),
  }
  await store.setUp(async () => {
    for (const table of Object.values(tables)) await table.create()
    await upgrade(store)
  })
  // Outside of `setUp`, so that a long change of rows doesn't keep other processes from setting
  // up.
  await upgradeRows(store)
  return tables
}
