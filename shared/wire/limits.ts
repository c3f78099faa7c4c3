/**
 * Numbers on which the app and the service both rely. Installed apps keep those with which they were built, so the length
 * of a page stays, and the others may only grow.
 */

/** Where the app can't ask for more or less. A shorter page is the last one. */
export const pageLength = 10
/** In one response. If there are as many, the app asks for more. */
export const mostNewerNotices = 100
/** In one response. Learners can't share a topic with more of them. */
export const mostCards = 10_000
/** How long the service remembers requests. Devices ask about them after a restore from a backup. */
export const requestsKeptMs = 180 * 86_400_000
