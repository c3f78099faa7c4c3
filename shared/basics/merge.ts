/**
 * The time for a change to a record that was last changed at `time`. It is always later than that,
 * even when the device's clock is slow, since the newer version of a record wins.
 */
export const laterThan = (time: number | undefined, now = Date.now()) =>
  Math.max(now, (time ?? 0) + 1)
