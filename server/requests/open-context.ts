/*
 * Builds the one context object that the service's methods work with. Opening is strictly ordered:
 * the store comes first, then the tables, then the parts that read and write through them, and
 * last the hooks that need the finished context. Those parts share a single store and a single
 * Live, so what one of them announces can reach the subscribers of another.
 */
import { Profile, SystemLog } from '../../shared/records'
import { RateLimits } from '../callers/rate-limits'
import { followContent } from '../data/content'
import { LearnerRows } from '../data/learner-rows'
import { Live, type PathKind } from '../data/live'
import { deliver } from '../data/notices'
import { Outbox } from '../data/outbox'
import { People } from '../data/people'
import { Talks } from '../data/talks'
import { TopicChanges } from '../data/topic-changes'
import { Uploads } from '../data/uploads'
import { saveActivities } from '../methods/activities'
import type { OtherServices, ServiceContext } from '../methods/context'
import { saveProfiles } from '../methods/profiles'
import { Push, type PushSettings } from '../outside/push'
import { openStore } from '../store/open-store'
import { SearchIndex } from '../store/search-index'
import { createTables } from '../store/tables'

export interface ContextSettings extends Partial<OtherServices> {
  /** A file, or the address of a PostgreSQL. */
  readonly database: string
  readonly appFolder: string
  readonly uploadFolder: string
  readonly push?: PushSettings
  /**
   * May stay undefined and is then handed on as such.
   */
  readonly newestApp?: string
}

export async function openContext({
  database,
  appFolder,
  uploadFolder,
  push,
  newestApp,
  outsideSources = new Map(),
  socialNetwork,
  lookups = {},
}: ContextSettings): Promise<ServiceContext & OtherServices> {
  const store = openStore(database)
  // Awaited before the parts below are built, since several of them take the tables in their
  // constructors.
  const tables = await createTables(store)
  const searchIndex = new SearchIndex(store)
  const live = new Live(store)
  const learnerRows = new LearnerRows(store, tables, live)
  const presentContent = followContent(appFolder)
  // The outbox's callback refers to this constant inside its own initializer, so it must not run
  // before the assignment is complete.
  const context: ServiceContext & OtherServices = {
    store,
    tables,
    rateLimits: new RateLimits(store),
    learnerRows,
    people: new People(store, tables.profiles),
    // A getter, so that each use asks for the present content instead of keeping what was there at
    // opening.
    get content() {
      return presentContent()
    },
    live,
    searchIndex,
    talks: new Talks(store, live),
    topicChanges: new TopicChanges({ learnerRows, live, store, tables, searchIndex }),
    uploads: new Uploads(store, uploadFolder),
    outbox: new Outbox(store, notice => deliver(context, notice)),
    push: push && new Push(store, push),
    newestApp,
    outsideSources,
    socialNetwork,
    lookups,
  }
  // Saving needs the whole context, which itself contains learnerRows, so these two are attached
  // afterwards.
  learnerRows.offer(SystemLog, (caller, records) => saveActivities(caller, records, context))
  learnerRows.offer(Profile, (caller, records) => saveProfiles(caller, records, context))
  offerPaths(context)
  return context
}

/** Defines who may subscribe to which live events. */
function offerPaths({ live, people, store, talks }: ServiceContext) {
  live.offer('talk', { isOpenTo: (id, caller) => talks.isThereFor(id, caller) })
  live.offer('presence', {
    isOpenTo: (userId, caller) => people.isShown(userId, caller),
    current: userId => live.presence.of(userId),
  })
  live.offer('topics', { isOpenTo: () => true })
  // A caller without an account yields undefined here, which equals no user id.
  const isOpenTo: PathKind['isOpenTo'] = (userId, { account }) => userId === account?.id
  for (const own of ['chats', 'user']) live.offer(own, { isOpenTo })
  // A page may have missed something while it had no connection.
  live.offer('learner', { isOpenTo, current: async userId => ({ mark: await store.mark(userId) }) })
}
