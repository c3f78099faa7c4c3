import { MessageInfo, SystemLog } from '../../src/model/records'
import { Attempts } from '../callers/attempts'
import { Content } from '../data/content'
import { LearnerRows } from '../data/learner-rows'
import { Live } from '../data/live'
import { People } from '../data/people'
import { Talks } from '../data/talks'
import { TopicChanges } from '../data/topic-changes'
import { Uploads } from '../data/uploads'
import type { OutsideServices } from '../outside/outside-sets'
import { Push, type PushSettings } from '../outside/push'
import type { SocialNetwork } from '../outside/social-network'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { createTables, type Tables } from '../store/tables'
import { Words } from '../store/words'
import { saveActivities } from './activities'
import type { Lookups } from './lookups'
import { saveMessages } from './messages'

/** What the methods work with. */
export interface ServiceContext {
  readonly store: Store
  readonly tables: Tables
  readonly attempts: Attempts
  readonly rows: LearnerRows
  readonly people: People
  readonly content: Content
  readonly live: Live
  readonly words: Words
  readonly talks: Talks
  readonly topicChanges: TopicChanges
  readonly uploads: Uploads
  /** Missing if push messages aren't configured. */
  readonly push?: Push
  /** The version of the phone apps in the stores. Learners with older ones are told about it. */
  readonly newestApp?: string
}

/** Services of others, which only methods with `asksOtherServices` can use. */
export interface OtherServices {
  /** Services with card sets, by their codes. */
  readonly outside: OutsideServices
  /** Missing if no social network is configured. */
  readonly network?: SocialNetwork
  readonly lookups: Lookups
}

export interface ContextSettings extends Partial<OtherServices> {
  /** A file, or the address of a PostgreSQL. */
  readonly database: string
  readonly appFolder: string
  readonly uploadFolder: string
  readonly push?: PushSettings
  readonly newestApp?: string
}

export async function openContext({
  database,
  appFolder,
  uploadFolder,
  push,
  newestApp,
  outside = new Map(),
  network,
  lookups = {},
}: ContextSettings): Promise<ServiceContext & OtherServices> {
  const store = openStore(database)
  const tables = await createTables(store)
  const rows = new LearnerRows(store, tables)
  const words = new Words(store)
  const live = new Live(store)
  const context = {
    store,
    tables,
    attempts: new Attempts(store),
    rows,
    people: new People(store, tables.profiles),
    content: new Content(appFolder),
    live,
    words,
    talks: new Talks(store, live),
    topicChanges: new TopicChanges({ rows, store, tables, words }),
    uploads: new Uploads(store, uploadFolder),
    push: push && new Push(store, push),
    newestApp,
    outside,
    network,
    lookups,
  }
  rows.offer(SystemLog, (caller, records) => saveActivities(caller, records, context))
  rows.offer(MessageInfo, (caller, records) => saveMessages(caller, records, context))
  offerPaths(context)
  return context
}

/** Defines who may subscribe to which live events. */
function offerPaths({ live, people, talks }: ServiceContext) {
  live.offer('talk', { isOpenTo: (id, caller) => talks.isThereFor(id, caller) })
  live.offer('presence', {
    isOpenTo: (userId, caller) => people.isShown(userId, caller),
    current: userId => live.presence.of(userId),
  })
  for (const own of ['chats', 'user']) {
    live.offer(own, { isOpenTo: (userId, { account }) => userId === account?.id })
  }
}
