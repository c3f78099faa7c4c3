import type { Id } from '../src/model/records/fields'
import type { ArgumentsOf, MethodName, ResultOf } from '../src/model/wire/methods'
import type { Caller } from './caller'
import type { Content } from './content'
import type { LearnerRows } from './learner-rows'
import type { Live } from './live'
import type { Lookups } from './lookups'
import type { OutsideServices } from './outside-sets'
import type { People } from './people'
import type { Push } from './push'
import type { SocialNetwork } from './social-network'
import type { Store } from './store'
import type { Tables } from './tables'
import type { Uploads } from './uploads'
import type { Words } from './words'

/** What the methods work with. */
export interface ServiceContext {
  readonly store: Store
  readonly tables: Tables
  readonly rows: LearnerRows
  readonly people: People
  readonly content: Content
  readonly live: Live
  readonly words: Words
  /** Services with card sets, by their codes. */
  readonly outside: OutsideServices
  /** Missing when the service isn't connected to one. */
  readonly network?: SocialNetwork
  readonly uploads: Uploads
  readonly lookups: Lookups
  /** Missing where no phone can be told anything. */
  readonly push?: Push
}

type MethodResult<K extends MethodName> = ResultOf<K> | Promise<ResultOf<K>>
type Handlers = {
  [K in MethodName]: (caller: Caller, args: ArgumentsOf<K>) => MethodResult<K>
}
type SlowHandlers = {
  [K in MethodName]: (caller: Caller, args: ArgumentsOf<K>) => Promise<() => MethodResult<K>>
}

type Run<T> = (caller: Caller, args: never) => T
export type Method =
  | { readonly way: 'read' | 'write' | 'once'; readonly run: Run<unknown> }
  | { readonly way: 'adds'; readonly run: Run<Added>; readonly show: Show }
  | { readonly way: 'slow' | 'slowOnce'; readonly run: Run<Promise<() => unknown>> }

type Added = readonly Id[] | Promise<readonly Id[]>
type Show = (caller: Caller, args: never, ids: readonly Id[]) => unknown
type AddingHandlers = {
  [K in MethodName]: {
    /** Returns the ids of what is new. */
    readonly add: (caller: Caller, args: ArgumentsOf<K>) => Added
    readonly show: (caller: Caller, args: ArgumentsOf<K>, ids: readonly Id[]) => MethodResult<K>
  }
}

const all = <K extends string>(handlers: Record<K, Method['run']>, way: Method['way']) =>
  Object.fromEntries(
    Object.entries(handlers).map(([name, run]) => [name, { way, run }]),
  ) as unknown as Record<K, Method>

/** Methods that change nothing. */
export const reads = <K extends MethodName>(handlers: Pick<Handlers, K>) => all<K>(handlers, 'read')

/** Methods that change the same thing when they run again. */
export const writes = <K extends MethodName>(handlers: Pick<Handlers, K>) =>
  all<K>(handlers, 'write')

/** Methods that would add or create something more, so a repeated request only gets its answer again. */
export const once = <K extends MethodName>(handlers: Pick<Handlers, K>) => all<K>(handlers, 'once')

/**
 * The same where the answer may be long. Only the ids of what is new are kept, and a repeated request gets
 * its answer made anew from them.
 */
export const adds = <K extends MethodName>(handlers: Pick<AddingHandlers, K>) =>
  Object.fromEntries(
    Object.entries<AddingHandlers[K]>(handlers).map(([name, { add, show }]) => [
      name,
      { way: 'adds', run: add, show },
    ]),
  ) as unknown as Record<K, Method>

/**
 * Methods that have to wait before they can write: they return what to do then. It changes the same thing
 * when it runs again.
 */
export const slow = <K extends MethodName>(handlers: Pick<SlowHandlers, K>) =>
  all<K>(handlers, 'slow')

/** The same for methods whose repeated request only gets its answer again. */
export const slowOnce = <K extends MethodName>(handlers: Pick<SlowHandlers, K>) =>
  all<K>(handlers, 'slowOnce')
