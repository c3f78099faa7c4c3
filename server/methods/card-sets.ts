import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import { EditionConfig } from '../../shared/editions/config'
import { AuthorizationInfo, Card, Topic } from '../../shared/records'
import { SetAccess, SetSource, Status } from '../../shared/records/codes'
import { Refused } from '../basics/refused'
import { type Caller, everyone, learners, nameOf } from '../callers/caller'
import { copySet } from '../data/copy-set'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import { hasWords, wordsOf } from '../store/words'
import type { OtherServices, ServiceContext } from './context'
import { defineMethods } from './method'

const mostFound = 50
const published = 'id IN (SELECT topicId FROM Published)'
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
      const typed = search.endsWith(app) ? search.slice(0, -app.length).trim() : search
      if (source === SetSource.here) return findHere(typed, context)
      const token = await tokenOf(context.store, caller, source)
      const service = serviceWith(context, source)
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
      const isAgain =
        kind === SetAccess.earlier && (await tokenOf(store, caller, source)) !== undefined
      const token = isAgain ? undefined : await service.enter(code)
      return async () => {
        if (token) {
          const row = { session: caller.session, source, token: lock(token, caller) }
          await store.put('SourceToken', row, 'session', 'source')
        }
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
      return async () =>
        found?.cards.length
          ? importOnce(caller, source, { ...found, appId, importedId }, context)
          : undefined
    },
  },
})

async function findHere(search: string, { content, tables, words }: ServiceContext) {
  const asked = wordsOf(search)
  if (!asked.length) return []
  const ours = content
    .cardSets()
    .filter(({ words }) => hasWords(words, asked))
    .map(({ set }) => ({ ...set, userId: '', userName: EditionConfig.appName }))
  const ids = await words.find('set', search, mostFound, 'true')
  const shared = await tables.topics.select(`${among('id', ids)[0]} AND ${published}`, ids)
  return [...ours, ...shared]
    .slice(0, mostFound)
    .map(({ id, name, description, totalCardNum, userName }) =>
      Topic.create({ importedId: id, name, description, totalCardNum, userName }),
    )
}

async function openHere(id: string, { content, tables }: ServiceContext) {
  const ours = content.cardSets().find(({ set }) => set.id === id)?.set
  if (ours) {
    const [isTheirs, ids] = among('parentId', ours.childIds)
    const condition = `${isThere} AND ${isTheirs} ORDER BY orderIndex`
    return { ...ours, cards: content.select(Card, condition, ids) }
  }
  const [shared] = await tables.topics.select(`id = ? AND ${published}`, id)
  const condition = `${isThere} AND parentId = ? ORDER BY orderIndex`
  return shared && { ...shared, cards: await tables.cards.select(condition, id) }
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

/** Returns the learner's copy if the set was imported before. */
async function importOnce(
  caller: Caller,
  source: number,
  set: Topic,
  { store, tables }: ServiceContext,
) {
  const account = caller.signedIn()
  const { id: userId } = account
  const owner = { userId, userName: nameOf(account) }
  const mark = await store.nextMark(userId)
  const sql = `SELECT topicId FROM ImportedSet JOIN Topic ON Topic.id = topicId
    WHERE ImportedSet.userId = ? AND source = ? AND setId = ? AND status <> ${Status.deleted}`
  const before = await store.first<{ topicId: string }>(sql, userId, source, set.importedId)
  const topicId = before?.topicId ?? (await copySet({ store, tables }, set, owner, mark))
  if (!before) {
    const row = { userId, source, setId: set.importedId, topicId }
    await store.put('ImportedSet', row, 'userId', 'source', 'setId')
  }
  const [topic] = await tables.topics.select('id = ?', topicId)
  const lists = await tables.cardLists.select('id = ?', topicId)
  const cardDatas = new Map(lists.map(list => [list.id!, list]))
  const own = await tables.cards.select('parentId = ? ORDER BY orderIndex', topicId)
  await caller.tellChange()
  return { ...topic!, cardDatas, cards: own }
}

async function tokenOf(store: Store, { headers, session }: Caller, source: number) {
  const sql = 'SELECT token FROM SourceToken WHERE session = ? AND source = ?'
  const row = await store.first<{ token: Buffer }>(sql, session, source)
  return row && unlock(row.token, headers.session)
}

const cipher = 'aes-256-gcm'
const keyOf = (secret: string) => Buffer.from(hkdfSync('sha256', secret, '', 'card sets', 32))

function lock(token: string, { headers }: Caller) {
  const start = randomBytes(12)
  const locking = createCipheriv(cipher, keyOf(headers.session), start)
  const locked = Buffer.concat([locking.update(token, 'utf8'), locking.final()])
  return Buffer.concat([start, locking.getAuthTag(), locked])
}

function unlock(locked: Buffer, secret: string) {
  const opening = createDecipheriv(cipher, keyOf(secret), locked.subarray(0, 12))
  opening.setAuthTag(locked.subarray(12, 28))
  return opening.update(locked.subarray(28), undefined, 'utf8') + opening.final('utf8')
}
