/*
 * Keeps star ratings of topics and cards, and texts for the administrator. `rate` checks and
 * stores the stars, then answers with the item's figures as they stand afterwards. Both feedback
 * methods bring their arguments into the same columns and leave limiting, cutting and storing to
 * `keep`.
 */
import { Refused } from '../basics/refused'
import { type Caller, everyone } from '../callers/caller'
import { limitGuestVotes } from '../callers/guest-votes'
import { isParent } from '../data/parents'
import { ratingsOf } from '../data/ratings'
import { noteFiles } from '../store/file-places'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

const mostStars = 5
/** In characters. */
const longestText = 20_000
/**
 * For each of the other fields, such as title, name and email.
 */
const longestOther = 300
/** In a quarter of an hour, from one address, since guests write too. */
const mostWritten = 200
/** Of one learner. */
const mostRated = 200

export const ratings = defineMethods({
  getOwnRating: {
    way: 'read',
    callers: everyone,
    async run(caller, { itemId, userId }, { store }) {
      const sql = 'SELECT stars FROM Rating WHERE itemId = ? AND userId = ?'
      const own = await caller.own(userId)
      // 0 stands for not rated, which can't be mistaken for a rating because `rate` takes no less
      // than 1.
      return (await store.first<{ stars: number }>(sql, itemId, own))?.stars ?? 0
    },
  },
  getItemInfos: {
    way: 'read',
    callers: everyone,
    run: (_caller, { itemIds }, { store }) => ratingsOf(store, itemIds),
  },
  rate: {
    way: 'write',
    callers: everyone,
    storesMore: true,
    async run(caller, { stars, itemId, userId }, { rateLimits, store }) {
      if (stars < 1 || stars > mostStars) throw new Refused('impossible', 'That many stars')
      const own = await caller.ownToKeep(userId)
      // Checked before anything is counted or stored, so no rating is kept for an id that is
      // neither a topic nor a card.
      if (!(await isParent(store, itemId, ['Topic', 'Card']))) {
        throw new Refused('impossible', 'There is nothing to rate')
      }
      await rateLimits.count(`ratings of ${own}`, mostRated)
      await store.put('Rating', { itemId, userId: own, stars }, 'itemId', 'userId')
      await limitGuestVotes(store, 'Rating', itemId, caller, own)
      // Read after storing, so the new stars are included.
      return (await ratingsOf(store, [itemId]))[0]
    },
  },
})

/** Texts to whoever runs the service. */
export const feedback = defineMethods({
  sendFeedback: {
    way: 'once',
    callers: everyone,
    storesMore: true,
    async run(caller, args, context) {
      const { userId, cardId, title, description: text, email, userName: name, appName } = args
      const own = await caller.own(userId)
      // Here the names change to those of the columns: `description` is stored as `text`,
      // `userName` as `name` and `appName` as `app`.
      const fields = { userId: own, cardId, title, text, email, name, app: appName }
      return keep(caller, fields, context)
    },
  },
  sendFeedBackAboutApp: {
    way: 'once',
    callers: everyone,
    storesMore: true,
    async run(caller, { text, appName, email }, context) {
      // Guests have no account, so their `userId` stays undefined.
      await keep(caller, { userId: caller.account?.id, text, app: appName, email }, context)
    },
  },
})

async function keep(
  caller: Caller,
  fields: Readonly<Record<string, string | undefined>>,
  { rateLimits, store }: ServiceContext,
) {
  // Counted for the network and not for the user, before anything is written.
  await rateLimits.count(`feedback from ${caller.network}`, mostWritten)
  const id = await store.newId()
  const cut = Object.entries(fields).map(([name, value]) => {
    // Too long a value is shortened, not refused: of a title with 400 characters the first 300 are
    // kept. Undefined values pass through as they are.
    return [name, value?.slice(0, name === 'text' ? longestText : longestOther)]
  })
  await store.put('Feedback', { id, time: Date.now(), ...Object.fromEntries(cut) })
  await noteFiles(store, 'Feedback', [[id, fields.text ?? '']])
  return id
}
