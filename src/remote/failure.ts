import { WireFailure, type WireProblem } from '../model/wire/wire'

/**
 * Why a call has no result:
 * - `offline`: refused at once, since the device has no network
 * - `network`: no answer came, or one that isn't the service's
 * - `incompatible`: app and service are of different versions
 * - `serialization`: the arguments can't be written
 * - `damaged`: the answer says something impossible
 * - `refused`: the service said no; `code` is one of `refusals`
 */
export type CallProblem =
  'offline' | 'network' | 'incompatible' | 'serialization' | 'damaged' | 'refused'

export class CallFailure extends Error {
  override readonly name = 'CallFailure'

  constructor(
    readonly problem: CallProblem,
    message = '',
    readonly code?: number,
  ) {
    super(message)
  }
}

const problems: Record<WireProblem, CallProblem> = {
  unwritable: 'serialization',
  version: 'incompatible',
  foreign: 'network',
  damaged: 'damaged',
  mismatch: 'damaged',
}

/** The failure of a call, for an error of any of its steps. */
export function asCallFailure(error: unknown) {
  if (error instanceof CallFailure) return error
  if (error instanceof WireFailure) return new CallFailure(problems[error.problem], error.message)
  return new CallFailure('network', String(error))
}
