/**
 * The time for a learner's change to a record that was last changed at `time`. It is always later than that,
 * even when the device's clock is slow, since the newer version of a record wins.
 */
export const laterThan = (time = 0, now = Date.now()) => (now > time ? now : time + 10)

/** The time for a change that follows from others: any by the learner, on whichever device, counts more. */
export const justAfter = (time = 0) => time + 1
