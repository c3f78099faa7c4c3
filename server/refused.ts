import { refusals } from '../src/model/wire/refusals'

/** Thrown wherever a call can't be granted; the app gets its code and its message. */
export class Refused extends Error {
  readonly code: number

  constructor(reason: keyof typeof refusals, message: string) {
    super(message)
    this.code = refusals[reason]
  }
}

/** Thrown while the database can't be reached. The app sends the same call again later. */
export class Unavailable extends Error {
  readonly statusCode = 503
}

/** What whoever called hears of a failure that isn't theirs. */
export const failureText = (error: unknown) =>
  error instanceof Unavailable ? 'Please try again in a moment' : 'The service failed'
