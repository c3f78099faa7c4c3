import type { MethodName } from '../src/model/wire/methods'
import {
  parseKnown,
  type Request,
  readRequest,
  WireFailure,
  writeException,
  writeRefusal,
  writeReply,
  writeRequest,
} from '../src/model/wire/wire'
import { maxDepth } from '../src/model/wire/writer'
import { accounts } from './accounts'
import { activities } from './activities'
import { Attempts, networkOf } from './attempts'
import { Caller, type RequestHeaders } from './caller'
import { cardSets } from './card-sets'
import { challenges } from './challenges'
import { classes } from './classes'
import { Content } from './content'
import { discussions } from './discussions'
import { feedback } from './feedback'
import { friends } from './friends'
import { LearnerRows } from './learner-rows'
import { endTurn, Line, Lines } from './line'
import { Live } from './live'
import { lookups } from './lookups'
import { messages } from './messages'
import type { Method, ServiceContext } from './methods'
import { openStore } from './open-store'
import { People } from './people'
import { profiles } from './profiles'
import { progress } from './progress'
import { Push, type PushSettings } from './push'
import { Quota } from './quota'
import { Refused } from './refused'
import { statistics } from './statistics'
import { createTables } from './tables'
import { topics } from './topics'
import { Uploads } from './uploads'
import { fetchPicture } from './web-picture'
import { Words } from './words'

/** The app names its requests by a UUID. */
const longestId = 100
/** Longer than any device keeps trying. */
const rememberedMs = 180 * 86_400_000

/** Guests only ask for content; what needs more room belongs to an account. */
const longestOfGuests = 1024 * 1024
/** More than a device gathers in months without a network, and read in a moment. */
export const longestOfLearners = 2 * 1024 * 1024
/** Some letters take three. */
export const bytesEach = 3
/** Of long requests, and of long answers, at a time: for one learner and for all that share an address. */
const bytesOfEach = 8 * 1024 * 1024
const bytesThere = 64 * 1024 * 1024
/** Shorter requests are parsed in no time. */
const longRequest = 16 * 1024
/** In characters: several times what the busiest learner has in one table. */
const longestLists = 8 * 1024 * 1024
/** Shorter answers find room in the buffers of the network. */
const longReply = 256 * 1024
/** The most ids in a request: more than an edition has cards, and than anybody has friends. */
const mostIds = 3000
/** Twice what the app sends at a time. */
const mostRecords = 1000
/** Earlier versions of the app send the counts of all games since the last time in one list. */
const tellsMonths = new Set<MethodName>(['updateCardUserStatistics'])
/** As `weigh` measures it. */
const heaviest = 4 * longestOfLearners

/** Calls at a time of one device, and of all that share an address. The others wait in line. */
const callsEach = 2
const callsThere = 8
/** Changes at a time from one address, since a long one keeps the database from all others. */
const changesThere = 2
/** Those that wait for services of others, which may be slow. */
const outsideThere = 20
const asksOthers = new Set<MethodName>([
  'findPictures',
  'getAds',
  'getCardsByUserName',
  'getImportCardSets',
  'getImportCardsetContent',
  'importAuthentification',
  'loginWith3RD',
  'translate',
])

/** Pictures of the web that one account copies in a quarter of an hour. */
const mostCopied = 100

/** What a locked account can still do: learn that it is locked, log out, and use another account. */
const openToLocked = new Set<MethodName>(['signIn', 'signUp', 'logOut', 'getUserInfoForDevice'])

/** A session that was ended by a new password can only sign in again; it isn't treated as a guest. */
const openToEnded = new Set<MethodName>([
  'signIn',
  'signUp',
  'loginWith3RD',
  'loginWithProvider',
  'logOut',
])

/** What takes no more room, for an account that has none left. */
const openToFull = new Set<MethodName>([
  'deleteChallengeInfo',
  'deleteDiscussion',
  'logOut',
  'setMessageStatus',
  'signIn',
  'signUp',
  'updateMessageChallenge',
  'updateUserInfor',
])

export interface EncodedReply {
  readonly text: string
  readonly mark?: number
}

type Asked = Request & {
  /** What a request says that must not be carried out twice. */
  readonly content: string
}

/** By what the answer to a request is found again, and a fingerprint of what was asked. */
interface Receipt {
  readonly session: string
  readonly request: string
  readonly content: string
}

type OtherServices = Pick<ServiceContext, 'outside' | 'network' | 'lookups'> & {
  push: PushSettings
}

/** Answers the calls of the app: a request's text in, the reply's text out. */
export class Service {
  private readonly methods: Record<MethodName, Method>
  private readonly quota: Quota
  private readonly calls = new Lines(callsEach, callsThere)
  private readonly reading = new Lines(bytesOfEach, bytesThere)
  private readonly sending = new Lines(bytesOfEach, bytesThere)
  private readonly changes = new Lines(1, changesThere)
  private readonly outside = new Line(outsideThere)
  private readonly parsing = new Line(1)

  private constructor(private readonly context: ServiceContext) {
    this.quota = new Quota(context.store, context.tables)
    this.methods = {
      ...accounts(context),
      ...activities(context),
      ...discussions(context),
      ...classes(context),
      ...cardSets(context),
      ...challenges(context),
      ...feedback(context),
      ...friends(context),
      ...messages(context),
      ...lookups(context),
      ...profiles(context),
      ...progress(context),
      ...statistics(context),
      ...topics(context),
    }
  }

  get live() {
    return this.context.live
  }

  /** `database` is a file, or the address of a PostgreSQL. */
  static async open(
    database: string,
    appFolder: string,
    uploadFolder: string,
    { outside = new Map(), network, lookups = {}, push }: Partial<OtherServices> = {},
  ) {
    const store = openStore(database)
    const tables = await createTables(store)
    return new Service({
      store,
      tables,
      content: new Content(appFolder),
      rows: new LearnerRows(store, tables),
      people: new People(store, tables.profiles),
      live: new Live(store),
      words: new Words(store),
      outside,
      network,
      uploads: new Uploads(store, uploadFolder),
      lookups,
      push: push && new Push(store, push),
    })
  }

  /** `sent` resolves when the caller has got the answer: until then, a long one takes room. */
  async answer(
    text: string,
    headers: RequestHeaders,
    sent: Promise<void> = Promise.resolve(),
  ): Promise<EncodedReply> {
    const network = networkOf(headers.address)
    const leave = await this.enter(headers)
    try {
      const caller = await Caller.of(this.context.store, headers)
      const request = await this.read(text, caller)
      const carryOut = async () => {
        const reply = await this.context.store.bounded(longestLists, () =>
          this.carryOut(request, caller),
        )
        if (reply.length > longReply) {
          const owner = caller.account?.id ?? caller.session
          void sent.then(await this.sending.enter(owner, network, reply.length))
        }
        return { text: reply, mark: caller.mark }
      }
      if (!asksOthers.has(request.name)) return await carryOut()
      leave()
      return await this.outside.run(network, carryOut)
    } catch (error) {
      return { text: refusal(error) }
    } finally {
      leave()
    }
  }

  /** Waits for the caller's turn. Returns a function that ends it. */
  enter({ address, session }: RequestHeaders): Promise<() => void> {
    return this.calls.enter(session, networkOf(address))
  }

  /**
   * Waits until there is memory for a long request, of this learner and of all at the same address. Returns
   * what makes it free again.
   */
  async makeRoom(headers: RequestHeaders, bytes: number): Promise<() => void> {
    const { account, hasEnded } = await Caller.of(this.context.store, headers)
    const network = networkOf(headers.address)
    if (hasEnded) throw ended()
    if (!account && bytes > bytesEach * longestOfGuests) {
      throw new Refused('impossible', 'The request is too long')
    }
    return this.reading.enter(account?.id ?? `guests at ${network}`, network, bytes)
  }

  /** What is asked for, if this caller may send that much and isn't locked out. */
  private async read(text: string, caller: Caller): Promise<Asked> {
    const { account, hasEnded, headers } = caller
    // After "impossible" the device would drop the data; it has to keep them until the next sign-in.
    if (hasEnded && text.length > longestOfGuests) throw ended()
    if (text.length > (account ? longestOfLearners : longestOfGuests)) {
      throw new Refused('impossible', 'The request is too long')
    }
    const request = await this.parse(text, caller)
    if (account?.status === -1 && !openToLocked.has(request.name)) throw locked()
    if (hasEnded && !openToEnded.has(request.name)) throw ended()
    const keepsMore = this.methods[request.name].way !== 'read' && !openToFull.has(request.name)
    if (keepsMore) await this.quota.takeAt(networkOf(headers.address), text.length)
    if (keepsMore && account) await this.quota.take(account.id, text.length)
    return request
  }

  /** Long requests keep the whole process busy, so each address has one parsed at a time. */
  private async parse(text: string, caller: Caller): Promise<Asked> {
    if (text.length < longRequest) return this.parseNow(text, caller)
    const leave = await this.parsing.enter(networkOf(caller.headers.address))
    const start = performance.now()
    try {
      return this.parseNow(text, caller)
    } finally {
      endTurn(leave, start)
    }
  }

  private parseNow(text: string, { headers }: Caller): Asked {
    const request = readRequest(text)
    const { args, name } = request
    if ((!tellsMonths.has(name) && Object.values(args).some(isTooLong)) || weigh(args) > heaviest) {
      throw new Refused('impossible', 'The request names too much at once')
    }
    const isOnce = headers.request && /once|adds/i.test(this.methods[name].way)
    return { ...request, content: isOnce ? contentOf(request) : '' }
  }

  /** Returns what keeps a picture or recording and tells its path, if the caller may send any. */
  async uploader(headers: RequestHeaders) {
    return (await this.sender(headers)).keep
  }

  /** Keeps a picture of the web in the same way. */
  async copy(headers: RequestHeaders, address: string, bucket: string): Promise<string> {
    const { id, keep } = await this.sender(headers)
    const { lookups, store } = this.context
    await new Attempts(store).count(`pictures copied by ${id}`, mostCopied)
    return keep(await fetchPicture(address, lookups), bucket)
  }

  private async sender(headers: RequestHeaders) {
    const caller = await Caller.of(this.context.store, headers)
    const { id, status } = caller.signedIn()
    if (status === -1) throw locked()
    const keep = async (content: Buffer, bucket: string) => {
      await this.quota.takeAt(networkOf(headers.address), content.length)
      return this.context.uploads.keep(id, content, bucket)
    }
    return { id, keep }
  }

  private async carryOut(request: Asked, caller: Caller) {
    const { name, args } = request
    const method = this.methods[name]
    const given = args as never
    const known = parseKnown(caller.headers.fields)
    const reply = (result: unknown) => writeReply(name, result as never, known)
    switch (method.way) {
      case 'read':
        return reply(await method.run(caller, given))
      case 'write':
        return reply(await this.write(caller, () => method.run(caller, given)))
      case 'once':
        return this.doOnce(caller, request, async () => reply(await method.run(caller, given)))
      case 'adds': {
        const ids = await this.doOnce(caller, request, async () =>
          JSON.stringify(await method.run(caller, given)),
        )
        // Earlier versions kept the whole reply.
        if (ids.startsWith('//')) return ids
        return reply(await method.show(caller, given, JSON.parse(ids)))
      }
      case 'slow': {
        const finish = await method.run(caller, given)
        return reply(await this.write(caller, finish))
      }
      case 'slowOnce': {
        const earlier = await this.earlierReply(this.receiptFor(caller, request))
        if (earlier !== undefined) return earlier
        const finish = await method.run(caller, given)
        return this.doOnce(caller, request, async () => reply(await finish()))
      }
    }
  }

  /**
   * Runs the changes of one learner one after the other, since they lock the same rows anyway. So they
   * never take up all connections to the database.
   */
  private async write<T>({ account, headers, session }: Caller, run: () => Promise<T> | T) {
    const leave = await this.changes.enter(account?.id ?? session, networkOf(headers.address))
    const start = performance.now()
    return this.context.store.write(run).finally(() => endTurn(leave, start))
  }

  /** Stores the reply in the same transaction as the change. */
  private doOnce(caller: Caller, request: Asked, act: () => Promise<string>) {
    const receipt = this.receiptFor(caller, request)
    return this.write(caller, async () => {
      const earlier = await this.earlierReply(receipt)
      if (earlier !== undefined) return earlier
      const reply = await act()
      // A sign-up that is refused has done nothing, so it can be refused again.
      const hasDone = this.methods[request.name].way !== 'slowOnce' || caller.account
      if (receipt && (hasDone || caller.entered)) {
        const row = { ...receipt, reply, userId: caller.entered, time: Date.now() }
        await this.context.store.put('Answer', row)
      }
      return reply
    })
  }

  private async earlierReply(receipt: Receipt | undefined) {
    if (!receipt) return undefined
    const { content, request, session } = receipt
    const sql = 'SELECT content, reply FROM Answer WHERE session = ? AND request = ?'
    const earlier = await this.context.store.first<Record<'content' | 'reply', string>>(
      sql,
      session,
      request,
    )
    if (earlier && earlier.content !== content) {
      throw new Refused('impossible', 'The id of this request belongs to another one')
    }
    return earlier?.reply
  }

  private receiptFor(caller: Caller, request: Asked): Receipt | undefined {
    const { request: id } = caller.headers
    if (!id) return undefined
    if (id.length > longestId) throw new Refused('impossible', 'The request has no proper id')
    // The slow methods are told a password, or what opens an account elsewhere.
    const hasPassword = this.methods[request.name].way === 'slowOnce'
    const { owner: session, content } = caller.receiptFor(request.content, hasPassword)
    return { session, request: id, content }
  }

  /** Deletes answers and counters that are too old to matter. */
  async forgetOld() {
    const { store } = this.context
    await store.run('DELETE FROM Answer WHERE time < ?', Date.now() - rememberedMs)
    await store.run('DELETE FROM Attempt WHERE endsAt < ?', Date.now())
  }

  async close() {
    await this.live.close()
    this.context.push?.close()
    await this.context.store.close()
    this.context.content.close()
  }
}

const locked = () => new Refused('locked', 'Your account has been locked')

const ended = () => new Refused('needsAccount', 'You must login to use this feature')

function isTooLong(value: unknown) {
  const list = value instanceof Map ? [...value.values()] : value
  if (!Array.isArray(list)) return false
  return list.length > (typeof list[0] === 'object' ? mostRecords : mostIds)
}

/**
 * How much a value holds, counting what a request names several times each time. Without end are values
 * that contain themselves.
 */
function weigh(value: unknown, known = new Map<object, number>(), depth = 0): number {
  if (typeof value === 'string') return value.length + 1
  if (typeof value !== 'object' || !value) return 1
  const before = known.get(value)
  if (before !== undefined) return before
  known.set(value, Number.POSITIVE_INFINITY)
  if (depth > maxDepth) return Number.POSITIVE_INFINITY
  const parts = value instanceof Map ? [...value.keys(), ...value.values()] : Object.values(value)
  const weight = parts.reduce<number>((sum, part) => sum + weigh(part, known, depth + 1), 1)
  known.set(value, weight)
  return weight
}

/**
 * The reply for a refused call. Failures of the service itself are thrown on. A request that it can't read
 * comes from another version of the app, which keeps it for its next version.
 */
function refusal(error: unknown) {
  if (error instanceof Refused) return writeException(error.code, error.message)
  if (!(error instanceof WireFailure) || error.problem === 'unwritable') throw error
  return writeRefusal(error.message)
}

/** What a request says, whatever address and browser it was written for. */
const contentOf = ({ name, args }: Request) => writeRequest('', name, args as never)
