/**
 * Why something could not travel:
 * - `unwritable`: a value has no form on the wire
 * - `version`: the other side speaks another version, or knows other types
 * - `foreign`: the text is no message of this format, or a cut one
 * - `damaged`: the message says something impossible
 * - `mismatch`: a value has another type than its place
 */
export type WireProblem = 'unwritable' | 'version' | 'foreign' | 'damaged' | 'mismatch'

export class WireFailure extends Error {
  constructor(
    readonly problem: WireProblem,
    message: string,
  ) {
    super(message)
    this.name = 'WireFailure'
  }
}
