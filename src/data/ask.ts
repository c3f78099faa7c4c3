import { send } from '../remote'
import type { Ask } from './owner'

/** Nobody sees that the learner's data are exchanged, and what fails is tried again later. */
export const ask: Ask = (method, args, asking) =>
  send(method, args, { ...asking, retries: 1, loading: false, online: false })
