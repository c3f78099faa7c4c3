import { WireFailure, type WireProblem } from '../../shared/wire/failure'
import { passingRefusals } from '../../shared/wire/refusals'

/**
 * Why a call failed:
 * - `offline`: the device has no network, so nothing was sent
 * - `network`: there was no response, or it wasn't from the service; `code` is its HTTP status from 500 on
 * - `incompatible`: the app and the service have different versions
 * - `serialization`: the arguments can't be converted
 * - `damaged`: the response is invalid
 * - `refused`: the service refused the request; `code` is one of `refusals`
 * - `refusedFile`: the same for a picture or recording; `code` is one of `refusals` or another HTTP status
 */
export type CallProblem =
  'offline' | 'network' | 'incompatible' | 'serialization' | 'damaged' | 'refused' | 'refusedFile'

/** The status of a request that was given up, because nothing has arrived for too long. */
export const noAnswer = 408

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

/** Whether the service would refuse the same request again. */
export const isRefusedForGood = (error: unknown) =>
  error instanceof CallFailure &&
  (error.problem === 'refused' || error.problem === 'refusedFile') &&
  !passingRefusals.includes(error.code)

const problems: Record<WireProblem, CallProblem> = {
  unwritable: 'serialization',
  version: 'incompatible',
  foreign: 'network',
  damaged: 'damaged',
  mismatch: 'damaged',
}

/** Converts any error of a call to a `CallFailure`. */
export function asCallFailure(error: unknown) {
  if (error instanceof CallFailure) return error
  if (error instanceof WireFailure) return new CallFailure(problems[error.problem], error.message)
  return new CallFailure('network', String(error))
}
