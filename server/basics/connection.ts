/** The connection of a request. A response of Node.js is one. */
export interface RequestConnection {
  readonly closed: boolean
  once(event: 'close', listener: () => void): unknown
  off(event: 'close', listener: () => void): unknown
  destroy(): unknown
}

/** For work that isn't done for a request. */
export const noConnection: RequestConnection = { closed: false, once() {}, off() {}, destroy() {} }
