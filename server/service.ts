import type { MethodName } from '../src/model/methods'
import {
  type Request,
  readRequest,
  WireFailure,
  writeException,
  writeRefusal,
  writeReply,
  writeRequest,
} from '../src/model/wire'
import { accounts } from './accounts'
import { activities } from './activities'
import { Caller, type Letterhead } from './caller'
import { Content } from './content'
import { feedback } from './feedback'
import { later } from './later'
import { LearnerRows } from './learner-rows'
import { messages } from './messages'
import type { Desk, Method } from './methods'
import { profiles } from './profiles'
import { progress } from './progress'
import { Refused } from './refused'
import { statistics } from './statistics'
import { Store } from './store'
import { createTables } from './tables'
import { topics } from './topics'

/** Longer than any device keeps trying. */
const rememberedMs = 180 * 86_400_000

/** Guests only ask for content; what needs more room belongs to an account. */
const longestOfGuests = 1024 * 1024

/** What somebody with a locked account can still do: hear of it, log out, and use another one. */
const openToLocked = new Set<MethodName>(['signIn', 'signUp', 'logOut', 'getUserInfoForDevice'])

export interface Reply {
  readonly text: string
  readonly mark?: number
}

/** Answers the calls of the app: a request's text in, the reply's text out. */
export class Service {
  private readonly store: Store
  private readonly content: Content
  private readonly methods: Record<MethodName, Method>

  constructor(file: string, appFolder: string) {
    this.store = new Store(file)
    this.content = new Content(appFolder)
    const { store, content } = this
    const tables = createTables(store)
    const desk: Desk = { store, content, tables, rows: new LearnerRows(store, tables) }
    this.methods = {
      ...accounts(desk),
      ...activities(desk),
      ...feedback(desk),
      ...messages(desk),
      ...profiles(desk),
      ...progress(desk),
      ...statistics(desk),
      ...topics(desk),
      ...later,
    }
  }

  async answer(text: string, letterhead: Letterhead): Promise<Reply> {
    try {
      const caller = new Caller(this.store, letterhead)
      if (!caller.account && text.length > longestOfGuests) {
        throw new Refused('impossible', 'The request is too long')
      }
      const request = readRequest(text)
      if (caller.account?.status === -1 && !openToLocked.has(request.name)) {
        throw new Refused('locked', 'Your account has been locked')
      }
      return { text: await this.carryOut(request, caller), mark: caller.mark }
    } catch (error) {
      return { text: refusal(error) }
    }
  }

  private async carryOut(request: Request, caller: Caller) {
    const { store } = this
    const { name, args } = request
    const method = this.methods[name]
    const given = args as never
    const reply = (result: unknown) => writeReply(name, result as never)
    switch (method.way) {
      case 'read':
        return reply(method.run(caller, given))
      case 'write':
        return reply(store.write(() => method.run(caller, given)))
      case 'once':
        return this.doOnce(caller, request, () => reply(method.run(caller, given)))
      case 'slow': {
        const earlier = this.earlierReply(caller, request)
        if (earlier !== undefined) return earlier
        const finish = await method.run(caller, given)
        return this.doOnce(caller, request, () => reply(finish()))
      }
    }
  }

  /** Keeps the reply together with what was done, so that neither is there alone. */
  private doOnce(caller: Caller, request: Request, act: () => string) {
    const { store } = this
    const id = caller.letterhead.request
    return store.write(() => {
      const earlier = this.earlierReply(caller, request)
      if (earlier !== undefined) return earlier
      const reply = act()
      if (id) {
        const { owner, content } = this.receiptFor(caller, request)
        const values = [owner, id, content, reply, Date.now()]
        store.run('INSERT INTO Answer VALUES(?, ?, ?, ?, ?)', ...values)
      }
      return reply
    })
  }

  private earlierReply(caller: Caller, request: Request) {
    const id = caller.letterhead.request
    if (!id) return undefined
    const { owner, content } = this.receiptFor(caller, request)
    const sql = 'SELECT content, reply FROM Answer WHERE session = ? AND request = ?'
    const earlier = this.store.first<{ content: string; reply: string }>(sql, owner, id)
    if (earlier && earlier.content !== content) {
      throw new Refused('impossible', 'The id of this request belongs to another one')
    }
    return earlier?.reply
  }

  /** The slow methods are those that are told a password. */
  private receiptFor(caller: Caller, request: Request) {
    const hasPassword = this.methods[request.name].way === 'slow'
    return caller.receiptFor(contentOf(request), hasPassword)
  }

  /** Forgets answers that no device will ask for again. */
  forgetOld() {
    this.store.run('DELETE FROM Answer WHERE time < ?', Date.now() - rememberedMs)
  }

  close() {
    this.store.close()
    this.content.close()
  }
}

/**
 * What the service does wrong itself is thrown on. A request that it can't read comes from another
 * version of the app, where it goes on waiting for the next one.
 */
function refusal(error: unknown) {
  if (error instanceof Refused) return writeException(error.code, error.message)
  if (!(error instanceof WireFailure) || error.problem === 'unwritable') throw error
  return writeRefusal(error.message)
}

/** What a request says, whatever address and browser it was written for. */
const contentOf = ({ name, args }: Request) => writeRequest('', name, args as never)
