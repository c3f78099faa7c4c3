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
  ...notOffered('Signing in with this network is not available', ['loginWithProvider']),
}
