import { refusals } from '../src/model/wire/refusals'

/** Thrown wherever a call can't be granted; the app gets its code and its message. */
export class Refused extends Error {
  readonly code: number

  constructor(reason: keyof typeof refusals, message: string) {
    super(message)
    this.code = refusals[reason]
  }
}
