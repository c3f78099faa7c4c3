import { refusals } from '../../shared/wire/refusals'

export type Refusal = keyof typeof refusals

/** Thrown when a call isn't allowed or makes no sense; the app gets the code and the message. */
export class Refused extends Error {
  readonly code: number

  constructor(reason: Refusal, message: string) {
    super(message)
    this.code = refusals[reason]
  }
}

/** Thrown while the database can't be reached or too many requests wait. The app sends the same call again later. */
export class Unavailable extends Error {
  readonly statusCode = 503
}
