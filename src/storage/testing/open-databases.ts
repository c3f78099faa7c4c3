import { beginOpening } from '../open'
import type { Databases } from '../store'

/** Opens all databases that the app needs, for tests and benchmarks in a page of their own. */
export async function openDatabases(): Promise<Databases> {
  const { databases, open } = beginOpening()
  await Promise.all((['learner', 'account', 'content'] as const).map(open))
  return databases
}
