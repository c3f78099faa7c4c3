import type { MethodName } from '../src/model/methods'
import type { Method } from './methods'
import { Refused } from './refused'

const notOffered = <K extends MethodName>(message: string, names: readonly K[]) => {
  const run = () => {
    throw new Refused('notOffered', message)
  }
  return Object.fromEntries(names.map(name => [name, { way: 'read', run }])) as unknown as Record<
    K,
    Method
  >
}

/** What the service says no to, since it can't do it. */
export const later = {
  // Whether a social network knows somebody, only the network can say; the app's word isn't enough.
  ...notOffered('Signing in with a social network is not available', [
    'loginWith3RD',
    'loginWithProvider',
  ]),
}
