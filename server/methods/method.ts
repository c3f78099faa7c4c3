import type { Id } from '../../shared/records/fields'
import type { ArgumentsOf, MethodName, ResultOf } from '../../shared/wire/methods'
import type { Caller, Role } from '../callers/caller'
import type { OtherServices, ServiceContext } from './context'

/**
 * A method of the service: its rules and its handler. The service applies the rules before it runs the
 * handler.
 */
export type Method<K extends MethodName = MethodName> = {
  /** Who may call the method. All others are refused. */
  readonly callers: readonly Role[]
  /** The result for learners who may not call the method, if published apps expect one instead of a refusal. */
  readonly resultForOthers?: ResultOf<K>
} & PageRule<K> &
  (Remote<K> | Local<K>)

/** The most that `limit` or `count` can ask for, also with a limit of -1. */
type PageRule<K extends MethodName> =
  ArgumentsOf<K> extends { limit: number } | { count: number }
    ? { readonly maxPageLength: number }
    : { readonly maxPageLength?: undefined }

/** Other services may be slow, so these calls wait in a queue of their own. Only they can reach them. */
type Remote<K extends MethodName> = { readonly asksOtherServices: true } & Handler<
  K,
  ServiceContext & OtherServices
>

/** Comes last, since the compiler compares a method that lacks a rule with the last type. */
type Local<K extends MethodName> = { readonly asksOtherServices?: undefined } & Handler<
  K,
  ServiceContext
>

type Handler<K extends MethodName, C> =
  | {
      /** Changes nothing. */
      readonly way: 'read'
      readonly run: Run<K, C, Result<K>>
    }
  | ({
      /** Runs in a transaction; running it again has the same effect and result. */
      readonly way: 'write'
      readonly run: Run<K, C & SavesNoRows, Result<K>>
    } & StorageRule)
  | ({
      /** Runs in a transaction; a repeated request only gets the same response again. */
      readonly way: 'once'
      readonly run: Run<K, C, Result<K>>
    } & StorageRule)
  | ({
      /** Like `once` for long responses: only the new ids are stored, and the response is created from them. */
      readonly way: 'add'
      readonly add: Run<K, C, readonly Id[] | Promise<readonly Id[]>>
      readonly show: (
        caller: Caller,
        args: ArgumentsOf<K>,
        ids: readonly Id[],
        context: C,
      ) => Result<K>
    } & StorageRule)
  | ({
      /** Like `write` and `once`, for work that must not delay a transaction: `run` returns what runs in it. */
      readonly way: 'slowWrite' | 'slowOnce'
      readonly run: Run<K, C, Promise<() => Result<K>>>
    } & StorageRule)

/**
 * Only `once` remembers its requests. If devices learn that the service doesn't know a request with rows of their
 * learner, they take it for restored from a backup, and send everything again.
 */
interface SavesNoRows {
  readonly learnerRows: { readonly save: never; readonly write: never }
}

interface StorageRule {
  /** Whether the data grow. Such requests count towards the storage limits, and are refused when these are reached. */
  readonly storesMore: boolean
}

type Run<K extends MethodName, C, T> = (caller: Caller, args: ArgumentsOf<K>, context: C) => T
type Result<K extends MethodName> = ResultOf<K> | Promise<ResultOf<K>>

/** Declares methods. The names determine the types of the arguments and results. */
export const defineMethods = <K extends MethodName>(methods: Pick<Methods, K>) => methods

export type Methods = { readonly [K in MethodName]: Method<K> }
