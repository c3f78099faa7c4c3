import { dayMs } from '../basics/day'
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
export const requestsKeptMs = 180 * dayMs
/** In characters, in both directions. Longer messages are rejected without parsing. */
export const maxLength = 32 * 1024 * 1024
/** In a request: more ids than an edition has cards, and than anybody has friends. */
export const mostIds = 3000
/** A reply with at least so many changed rows may be only the first part of them. */
export const partLength = 5000
/** The same for conversations. */
export const mostConversations = 200
