/**
 * Why a message couldn't be written or read:
 * - `unwritable`: a value can't be converted
 * - `version`: the other side has another version, or other types
 * - `foreign`: the text isn't in this format, or is incomplete
 * - `damaged`: the message is invalid
 * - `mismatch`: a value has the wrong type for its field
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
