/** What the service says on a stream: the name of the stream at first, then what happens on a path. */
export type LiveLine =
  | { readonly stream: string }
  /** Without news the path has only just begun to be heard. */
  | { readonly path: string; readonly news?: unknown }

/** What a page tells the service: to which paths its stream listens from now on, and to which no longer. */
export interface LiveChange {
  readonly stream: string
  readonly add: readonly string[]
  readonly remove: readonly string[]
}

/** In one change. */
export const mostPaths = 50

/** Whether somebody is here now, or when they were last. */
export interface Presence {
  readonly isOnline: boolean
  readonly lastActive?: number
}
