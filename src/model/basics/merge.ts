/**
 * The time of a change to a record that was last changed at `time`. Of two versions the newer one
 * stays, so a change has to be newer than what it builds on, also where the device's clock is slow.
 */
export const laterThan = (time: number | undefined, now = Date.now()) =>
  Math.max(now, (time ?? 0) + 1)
