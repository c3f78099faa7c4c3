/** Why the service refused a call: the `code` of its `ServerException`. */
export const refusals = {
  /** The request says something that can't be. */
  impossible: 400,
  /** Only learners with an account may do this. */
  needsAccount: 401,
  /** The data belong to somebody else, or the right is missing. */
  notAllowed: 403,
  /** The row has changed since the mark that the request names: pull, merge, push again. */
  changedMeanwhile: 409,
  /** The account is locked; the app logs out. */
  locked: 423,
  tooManyAttempts: 429,
  /** The account holds as many files as it may. */
  noRoom: 507,
  /** Another service that this one asked gives no answer. */
  noAnswer: 502,
  /** This service isn't connected with the one that it takes. */
  notOffered: 501,
} as const
