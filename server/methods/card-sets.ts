/*
 * Finds, opens and copies card sets from the app's content, from learners' published topics and
 * from other services. The source in a request decides the way: sets here come from the content
 * and the store, others from an outside service with the token kept for the caller's session.
 * Methods that write do their slow asking first and return a function that does the storing. A row
 * in CardSetCopy ties a learner's copy to its set, so that a repeated import brings the copy up to
 * date and a search can tell which sets have news.
 */
import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import { EditionConfig } from '../../shared/editions/config'
import { AuthorizationInfo, Card, Topic } from '../../shared/records'
import { SetAccess, SetSource, Status } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { Refused } from '../basics/refused'
import { type Caller, everyone, learners, nameOf } from '../callers/caller'
import { copySet } from '../data/copy-set'
import { newsFor } from '../data/set-news'
import { hasWords, wordsOf } from '../store/search-index'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { OtherServices, ServiceContext } from './context'
import { defineMethods } from './method'
import { longestShown } from './topics'

const mostFound = 50
/**
 * Both the search and openHere use this, so a learner's set that isn't published can't be opened
 * by its id either.
 */
const published = 'id IN (SELECT topicId FROM PublishedTopic)'
const isThere = `status = ${Status.published}`

/** Finds sets of cards, here and at other services. */
export const cardSets = defineMethods({
  getImportSources: {
    way: 'read',
    callers: everyone,
    asksOtherServices: true,
    run: (_caller, _args, { outsideSources }) =>
      [...outsideSources].map(([code, { signInPage }]) =>
        AuthorizationInfo.create({ authValue6: code, authText1: signInPage }),
      ),
  },
  getImportCardSets: {
    way: 'read',
    callers: everyone,
    asksOtherServices: true,
    async run(caller, { search = '', source, isAuthorized }, context) {
      // The app adds its own name to the search, which only helps when searching all sets.
      const app = ` ${EditionConfig.appName.toLowerCase()}`
      // The space belongs to the ending, so a search for the app's name alone stays as it is. The
      // comparison is with small letters, as the app sends them.
      const typed = search.endsWith(app) ? search.slice(0, -app.length).trim() : search
      if (source === SetSource.here) return findHere(caller, typed, context)
      const token = await tokenOf(context.store, caller, source)
      const service = serviceWith(context, source)
      // The name of an account has to go without the app's name; a search of all sets keeps it.
      return service.find(isAuthorized ? typed : search, isAuthorized, token)
    },
  },
  getCardsByUserName: {
    way: 'read',
    callers: everyone,
    asksOtherServices: true,
    run: async (caller, { setId, source }, context) =>
      (await open(caller, source, setId, context))?.cards ?? [],
  },
  /** Keeps the token encrypted with the session's secret, which isn't stored here. */
  importAuthentification: {
    way: 'slowOnce',
    callers: everyone,
    storesMore: true,
    asksOtherServices: true,
    async run(caller, { code = '', source, kind }, context) {
      const { store } = context
      const service = serviceWith(context, source)
      // Earlier access counts only if a token is stored for this session and source. Otherwise the
      // code is tried, whatever the kind.
      const isAgain =
        kind === SetAccess.earlier && (await tokenOf(store, caller, source)) !== undefined
      const token = isAgain ? undefined : await service.enter(code)
      // The other service has been asked by now, so this step has only the storing left.
      return async () => {
        if (token) {
          // Session and source are the key: a new token takes the place of the earlier one.
          const row = { session: caller.session, source, token: lock(token, caller) }
          await store.put('SourceToken', row, 'session', 'source')
        }
        // Undefined tells the app that the code gave no access.
        return token || isAgain ? AuthorizationInfo.create({ authValue6: source }) : undefined
      }
    },
  },
})

/** Copies sets into learners' own topics. */
export const setImports = defineMethods({
  importCardSets: {
    way: 'read',
    callers: learners,
    run(caller, { userId, sets }) {
      caller.signedIn(userId)
      // Copies nothing yet, but drops repeated sets. A Map keeps the place of the first and the
      // value of the last, so ids 1, 2, 1 give the later 1 and then 2.
      return [...new Map(sets.map(set => [set.importedId, set])).values()]
    },
  },
  getImportCardsetContent: {
    way: 'slowWrite',
    callers: learners,
    storesMore: true,
    asksOtherServices: true,
    async run(caller, { userId, set, source }, context) {
      caller.signedIn(userId)
      const found = await open(caller, source, set.importedId, context)
      const { appId, importedId } = set
      // A set that is missing or has no cards leaves no trace. The appId and importedId of the
      // request replace those of the found set, as the copy is looked up by that importedId.
      return async () =>
        found?.cards.length
          ? importOnce(caller, source, { ...found, appId, importedId }, context)
          : undefined
    },
  },
})

async function findHere(caller: Caller, search: string, context: ServiceContext) {
  const { content, tables, searchIndex } = context
  const asked = wordsOf(search)
  // A search without any words finds nothing, rather than everything.
  if (!asked.length) return []
  const ours = content
    .cardSets()
    .filter(({ words }) => hasWords(words, asked))
    .map(({ set }) => ({ ...set, userId: '', userName: EditionConfig.appName }))
  const ids = await searchIndex.find('set', search, mostFound, 'true')
  const isOne = `${among('id', ids)[0]} AND ${published}`
  const shared = await tables.topics.selectShort(longestShown, isOne, ids)
  // The app's own sets come first, so with 45 of them at most 5 shared ones follow.
  const found = [...ours, ...shared].slice(0, mostFound)
  const newer = await newerAmong(caller, found, context)
  return found.map(({ id, name, description, totalCardNum, userName }) => {
    const isNewer = newer.has(id)
    // The id goes out as importedId, the field in which the app sends it back to have the set
    // opened or copied.
    return Topic.create({ importedId: id, name, description, totalCardNum, userName, isNewer })
  })
}

/** The ids of the sets that have something new for the caller, who has copied them earlier. */
async function newerAmong(
  { account }: Caller,
  sets: readonly Topic[],
  context: ServiceContext,
): Promise<Set<Id | undefined>> {
  const newer = new Set<Id | undefined>()
  if (!account) return newer
  const [isOne, ids] = among(
    'setId',
    sets.map(({ id }) => id),
  )
  // Picks out the sets the caller has copied before any is opened, since comparing needs all cards
  // of both the set and the copy.
  const sql = `SELECT setId FROM CardSetCopy WHERE userId = ? AND source = ? AND ${isOne}`
  const copied = await context.store.all<{ setId: Id }>(sql, account.id, SetSource.here, ids)
  for (const { setId } of copied) {
    const copy = await copyOf(account.id, SetSource.here, setId, context)
    const set = copy && (await openHere(setId, context))
    // The copy may have been deleted, or the set may no longer be offered.
    if (!set) continue
    const news = await context.store.apart(() => newsFor(copy, set, context))
    if (news.length) newer.add(setId)
  }
  return newer
}

/** The learner's topic that is a copy of the set. */
async function copyOf(
  userId: string,
  source: number,
  setId: Id | undefined,
  { tables }: ServiceContext,
): Promise<Topic | undefined> {
  // Deleted copies don't count, so whoever deleted one can import the set again.
  const isCopy = `status <> ${Status.deleted} AND id IN (
    SELECT topicId FROM CardSetCopy WHERE userId = ? AND source = ? AND setId = ?)`
  return (await tables.topics.select(isCopy, userId, source, setId))[0]
}

async function openHere(id: string, { content, store, tables }: ServiceContext) {
  // Deleted cards are left out, and only those directly in the set are taken, in their order.
  const condition = `${isThere} AND parentId = ? ORDER BY orderIndex`
  // Only what cardSets lists can be opened from the content; other topics there are not found by
  // their id.
  const ours = content.cardSets().find(({ set }) => set.id === id)?.set
  if (ours) return { ...ours, cards: content.select(Card, condition, id) }
  const [shared] = await tables.topics.select(`id = ? AND ${published}`, id)
  return (
    shared && {
      ...shared,
      cards: await store.apart(() => tables.cards.select(condition, id)),
    }
  )
}

function serviceWith({ outsideSources }: OtherServices, source: number) {
  const service = outsideSources.get(source)
  if (!service) throw new Refused('notOffered', 'This service has no such card sets')
  return service
}

async function open(
  caller: Caller,
  source: number,
  id = '',
  context: ServiceContext & OtherServices,
): Promise<Topic | undefined> {
  if (source === SetSource.here) return openHere(id, context)
  return serviceWith(context, source).open(id, await tokenOf(context.store, caller, source))
}

/** If the set was imported before, the learner's copy gets what is new since. */
async function importOnce(caller: Caller, source: number, set: Topic, context: ServiceContext) {
  const { store, tables } = context
  const account = caller.signedIn()
  const { id: userId } = account
  const owner = { userId, userName: nameOf(account) }
  // The new topic or the new cards of one import are all saved with this one mark.
  const mark = await store.nextMark(userId)
  // Looked up here, in the writing step, and not when the set is opened: two requests at once
  // would otherwise both find no copy and make two.
  const before = await copyOf(userId, source, set.importedId, context)
  const topicId = before?.id ?? (await copySet(context, set, owner, mark))
  if (before) {
    const news = await newsFor(before, set, context)
    const ids = await store.newIds(news.length)
    // News with an id is a change to a card the copy has; without one it is a new card. If the
    // first of two has an id, it keeps it and the second gets ids[1], while ids[0] stays unused.
    const cards = news.map((card, index) => ({ ...card, id: card.id ?? ids[index]! }))
    await tables.cards.save(cards, mark)
  } else {
    // Replaces the row of a copy that was deleted, so that it points to the new topic.
    const row = { userId, source, setId: set.importedId, topicId }
    await store.put('CardSetCopy', row, 'userId', 'source', 'setId')
  }
  const [topic] = await tables.topics.select('id = ?', topicId)
  const lists = await tables.cardLists.select('id = ?', topicId)
  const cardDatas = new Map(lists.map(list => [list.id!, list]))
  const own = await store.apart(() =>
    tables.cards.select('parentId = ? ORDER BY orderIndex', topicId),
  )
  // Told after everything is stored.
  await caller.tellChange()
  return { ...topic!, cardDatas, cards: own }
}

async function tokenOf(store: Store, { headers, session }: Caller, source: number) {
  const sql = 'SELECT token FROM SourceToken WHERE session = ? AND source = ?'
  const row = await store.first<{ token: Buffer }>(sql, session, source)
  // The row is found by the session, but opened with the secret from the request's headers.
  return row && unlock(row.token, headers.session)
}

const cipher = 'aes-256-gcm'
/**
 * 32 bytes, as the cipher needs. The text "card sets" keeps this key apart from others derived
 * from the same secret.
 */
const keyOf = (secret: string) => Buffer.from(hkdfSync('sha256', secret, '', 'card sets', 32))

/**
 * The result is 12 random bytes, 16 of the tag and then the encrypted text, so a token of 5 bytes
 * takes 33. The start has to be new each time, as this cipher must not use one twice with the same
 * key. The tag exists only after final().
 */
function lock(token: string, { headers }: Caller) {
  const start = randomBytes(12)
  const locking = createCipheriv(cipher, keyOf(headers.session), start)
  const locked = Buffer.concat([locking.update(token, 'utf8'), locking.final()])
  return Buffer.concat([start, locking.getAuthTag(), locked])
}

/**
 * Has to cut at the same places as lock: 12 and 28. With another secret or changed bytes, final()
 * throws instead of giving a wrong token.
 */
function unlock(locked: Buffer, secret: string) {
  const opening = createDecipheriv(cipher, keyOf(secret), locked.subarray(0, 12))
  opening.setAuthTag(locked.subarray(12, 28))
  return opening.update(locked.subarray(28), undefined, 'utf8') + opening.final('utf8')
}
