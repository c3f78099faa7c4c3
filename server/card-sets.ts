/*
 * Offers sets of cards from three places: the app's own content, topics that learners published,
 * and outside services. A search returns sets without their cards; a set is later opened by its
 * `importedId` and copied into a topic of the learner. Outside services may need a token, which is
 * stored per session and encrypted with the secret from the request's headers. The slow methods
 * call the outside service first and return a function that does the writing.
 */
import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import { EditionConfig } from '../src/model/edition'
import { AuthorizationInfo, Card, Topic } from '../src/model/records'
import { SetSource } from '../src/model/records/codes'
import { type Caller, nameOf } from './caller'
import { copySet } from './copy-set'
import { reads, type ServiceContext, slow, slowOnce } from './methods'
import { Refused } from './refused'
import { among } from './rows'
import { hasWords, wordsOf } from './words'

const mostFound = 50
/**
 * Goes with each search or opening of learners' topics, since knowing an id must not be enough to
 * read a topic that wasn't published.
 */
const published = 'id IN (SELECT topicId FROM Published)'

/** Finds sets of cards, here and at other services, and copies them into learners' own topics. */
export function cardSets({ content, outside, store, tables, words }: ServiceContext) {
  const { cardLists, cards, topics } = tables
  // Filled by the first call of `contentSets` and kept from then on.
  let known: { set: Topic; words: string[] }[] | undefined

  /** The content never changes while the service runs. Texts with questions of their own are no sets. */
  function contentSets() {
    if (known) return known
    const all = new Map(content.select(Topic, 'status = 1').map(topic => [topic.id, topic]))
    // The ids under which cards with questions of their own lie. A topic with one of these among
    // its `childrentIds` is left out.
    const texts = new Set(content.select(Card, 'hasChild = 1').map(({ parentId }) => parentId))
    known = [...all.values()]
      .filter(({ childrentIds, totalCardNum }) => {
        return totalCardNum > 0 && !childrentIds.some(id => texts.has(id))
      })
      .map(set => {
        // The name of the topic above counts too, so a set is also found by words that only its
        // folder has.
        const folder = all.get(set.parentId)?.name ?? ''
        return { set, words: wordsOf([set.name, set.description, folder].join(' ')) }
      })
    return known
  }

  // The app's own sets come first and may use up all fifty places. A search without words finds
  // nothing rather than everything.
  async function findHere(search: string): Promise<Topic[]> {
    const asked = wordsOf(search)
    if (!asked.length) return []
    const ours = contentSets()
      .filter(({ words }) => hasWords(words, asked))
      .map(({ set }) => ({ ...set, userId: '', userName: EditionConfig.appName }))
    const ids = await words.find('set', search, mostFound, 'true')
    // The index may still return topics that aren't published, so fewer than `mostFound` can
    // remain.
    const shared = await topics.select(`${among('id', ids)[0]} AND ${published}`, ids)
    return [...ours, ...shared]
      .slice(0, mostFound)
      .map(({ id, name, description, totalCardNum, userName }) =>
        Topic.create({ importedId: id, name, description, totalCardNum, userName }),
      )
  }

  // Content is looked up first. Its cards lie under the set's children, while those of a published
  // topic lie directly under its own id. Returns undefined if neither has the id.
  async function openHere(id: string): Promise<Topic | undefined> {
    const ours = contentSets().find(({ set }) => set.id === id)?.set
    if (ours) {
      const [isTheirs, ids] = among('parentId', ours.childrentIds)
      const condition = `status = 1 AND ${isTheirs} ORDER BY orderIndex`
      return { ...ours, cards: content.select(Card, condition, ids) }
    }
    const [shared] = await topics.select(`id = ? AND ${published}`, id)
    const condition = 'status = 1 AND parentId = ? ORDER BY orderIndex'
    return shared && { ...shared, cards: await cards.select(condition, id) }
  }

  function serviceWith(source: number) {
    const service = outside.get(source)
    if (!service) throw new Refused('notOffered', 'This service has no such card sets')
    return service
  }

  const open = async (caller: Caller, source: number, id = '') =>
    source === SetSource.here
      ? openHere(id)
      : serviceWith(source).open(id, await tokenOf(caller, source))

  // Returns undefined if the session has no token for this source. The row is found by `session`,
  // but only the secret in the headers opens it.
  async function tokenOf({ headers, session }: Caller, source: number) {
    const sql = 'SELECT token FROM SourceToken WHERE session = ? AND source = ?'
    const row = await store.first<{ token: Buffer }>(sql, session, source)
    return row && unlock(row.token, headers.session)
  }

  /** Returns the learner's copy if the set was imported before. */
  async function importOnce(caller: Caller, source: number, set: Topic) {
    const account = caller.signedIn()
    const { id: userId } = account
    const owner = { userId, userName: nameOf(account) }
    const mark = await store.nextMark(userId)
    // A copy with status -1 doesn't count, so the set is then copied anew, and the row stored
    // below points to the new topic.
    const sql = `SELECT topicId FROM ImportedSet JOIN Topic ON Topic.id = topicId
      WHERE ImportedSet.userId = ? AND source = ? AND setId = ? AND status <> -1`
    const before = await store.first<{ topicId: string }>(sql, userId, source, set.importedId)
    const topicId = before?.topicId ?? (await copySet({ store, tables }, set, owner, mark))
    if (!before) {
      const row = { userId, source, setId: set.importedId, topicId }
      await store.put('ImportedSet', row, 'userId', 'source', 'setId')
    }
    // Read back from the database, so the answer has the same form for a new copy and an earlier
    // one.
    const [topic] = await topics.select('id = ?', topicId)
    const lists = await cardLists.select('id = ?', topicId)
    const cardDatas = new Map(lists.map(list => [list.id!, list]))
    const own = await cards.select('parentId = ? ORDER BY orderIndex', topicId)
    return { ...topic!, cardDatas, cards: own }
  }

  return {
    ...reads({
      getImportSources: () =>
        [...outside].map(([code, { signInPage }]) =>
          AuthorizationInfo.create({ authValue6: code, authText1: signInPage }),
        ),
      async getImportCardSets(caller, { search = '', source, isAuthorized }) {
        // The app adds its own name to the search, which only helps when searching all sets.
        const app = ` ${EditionConfig.appName.toLowerCase()}`
        // The space before the name is part of what is cut off, so a search for nothing but the
        // name stays as it is.
        const typed = search.endsWith(app) ? search.slice(0, -app.length).trim() : search
        if (source === SetSource.here) return findHere(typed)
        const token = await tokenOf(caller, source)
        return serviceWith(source).find(isAuthorized ? typed : search, isAuthorized, token)
      },
      getCardsByUserName: async (caller, { setId, source }) =>
        (await open(caller, source, setId))?.cards ?? [],
      // Copies nothing yet and only drops duplicates. Of two sets with the same `importedId` the
      // later one is kept, at the place of the first: a, b, a2 becomes a2, b.
      importCardSets(caller, { userId, sets }) {
        caller.signedIn(userId)
        return [...new Map(sets.map(set => [set.importedId, set])).values()]
      },
    }),

    ...slowOnce({
      /** Keeps the token encrypted with the session's secret, which isn't stored here. */
      async importAuthentification(caller, { code = '', source, kind }) {
        const service = serviceWith(source)
        // With kind 1, a token stored earlier is enough, and the code isn't sent to the service.
        // Without one, the code is used as for a first sign-in.
        const isAgain = kind === 1 && (await tokenOf(caller, source)) !== undefined
        const token = isAgain ? undefined : await service.enter(code)
        return async () => {
          if (token) {
            const row = { session: caller.session, source, token: lock(token, caller) }
            await store.put('SourceToken', row, 'session', 'source')
          }
          return token || isAgain ? AuthorizationInfo.create({ authValue6: source }) : undefined
        }
      },
    }),

    ...slow({
      async getImportCardsetContent(caller, { userId, set, source }) {
        caller.signedIn(userId)
        // Fetched before the returned function runs, so the writing doesn't wait for an outside
        // service. A set that is missing or has no cards leaves no empty topic behind.
        const found = await open(caller, source, set.importedId)
        // `importOnce` recognizes earlier copies by `importedId`, so it has to be the one asked
        // for, whatever the opened set carries.
        const { appId, importedId } = set
        return async () =>
          found?.cards.length
            ? importOnce(caller, source, { ...found, appId, importedId })
            : undefined
      },
    }),
  }
}

const cipher = 'aes-256-gcm'
/**
 * Gives the 32 bytes that AES-256 needs. The same secret leads to the same key, so no key has to
 * be stored. Changing any argument would make stored tokens unreadable.
 */
const keyOf = (secret: string) => Buffer.from(hkdfSync('sha256', secret, '', 'card sets', 32))

/**
 * The result is 12 random bytes, the tag of 16 bytes and then the encrypted text, so a token of 40
 * ASCII characters takes 68 bytes. The start has to be new each time, since GCM must not use one
 * twice with the same key. The tag exists only after `final`.
 */
function lock(token: string, { headers }: Caller) {
  const start = randomBytes(12)
  const locking = createCipheriv(cipher, keyOf(headers.session), start)
  const locked = Buffer.concat([locking.update(token, 'utf8'), locking.final()])
  return Buffer.concat([start, locking.getAuthTag(), locked])
}

/**
 * The offsets have to match the layout that `lock` writes. With another secret or changed bytes,
 * `final` throws instead of returning a wrong token.
 */
function unlock(locked: Buffer, secret: string) {
  const opening = createDecipheriv(cipher, keyOf(secret), locked.subarray(0, 12))
  opening.setAuthTag(locked.subarray(12, 28))
  return opening.update(locked.subarray(28), undefined, 'utf8') + opening.final('utf8')
}
