import type { Ask } from './owner'

let used: Ask | undefined

/** Calls the service through what the app handed in at its start. */
export const ask: Ask = async (...call) => {
  if (!used) throw new Error('The service is not known yet')
  return used(...call)
}

export function askThrough(next: Ask) {
  used = next
}
