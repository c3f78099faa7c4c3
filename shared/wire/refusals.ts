/** Why the service refused a request: the `code` of its `ServerException`. */
export const refusals = {
  /** The request is invalid and will never be accepted. */
  impossible: 400,
  /** The request needs an account. */
  needsAccount: 401,
  /** The user isn't allowed to do this. */
  notAllowed: 403,
  /** The row was changed since the mark in the request. Fetch it, merge and try again. */
  changedMeanwhile: 409,
  /** The account is locked, so the app logs out. */
  locked: 423,
  tooManyAttempts: 429,
  /** The account has reached one of its storage limits. */
  noRoom: 507,
  /** Another service that is needed for the request doesn't respond. */
  noAnswer: 502,
  /** The service isn't configured for this, for instance because an external service is missing. */
  notOffered: 501,
} as const

/**
 * These refusals concern the learner or the moment, so what was to be sent waits, with all that follows. After any other,
 * the service would refuse the same request again.
 */
export const passingRefusals: readonly (number | undefined)[] = [
  refusals.needsAccount,
  refusals.changedMeanwhile,
  refusals.locked,
  refusals.tooManyAttempts,
  refusals.noRoom,
  refusals.noAnswer,
]
