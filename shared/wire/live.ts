/** An event from the service: first the id of the connection, then what happens on its paths. */
export type LiveMessage =
  | { readonly stream: string }
  /** Without `news`, the subscription to the path has just started. */
  | { readonly path: string; readonly news?: unknown }

/** A request to change the paths to which a connection is subscribed. */
export interface LiveChange {
  readonly stream: string
  readonly add: readonly string[]
  readonly remove: readonly string[]
}

/** The maximum number of paths in one request. */
export const mostPaths = 50

/** Whether a person is online, or when they last were. */
export interface Presence {
  readonly isOnline: boolean
  readonly lastActive?: number
}
