import { Attempts, networkOf } from './attempts'
import type { Caller } from './caller'
import { thinCrowd } from './crowds'
import { once, reads, type ServiceContext, writes } from './methods'
import { isParent } from './parents'
import { ratingsOf } from './ratings'
import { Refused } from './refused'

const mostStars = 5
/** In characters. */
const longestText = 20_000
const longestOther = 300
/** In a quarter of an hour, from one address, since guests write too. */
const mostWritten = 200
/** Of one learner. */
const mostRated = 200

/** What learners think of the content and of the app. */
export function feedback({ store }: ServiceContext) {
  const attempts = new Attempts(store)

  async function keep(caller: Caller, fields: Readonly<Record<string, string | undefined>>) {
    const network = networkOf(caller.headers.address)
    await attempts.count(`feedback from ${network}`, mostWritten)
    const id = await store.newId()
    const cut = Object.entries(fields).map(([name, value]) => {
      return [name, value?.slice(0, name === 'text' ? longestText : longestOther)]
    })
    await store.put('Feedback', { id, time: Date.now(), ...Object.fromEntries(cut) })
    return id
  }

  return {
    ...reads({
      async getOwnRating(caller, { itemId, userId }) {
        const sql = 'SELECT stars FROM Rating WHERE itemId = ? AND userId = ?'
        const own = await caller.own(userId)
        return (await store.first<{ stars: number }>(sql, itemId, own))?.stars ?? 0
      },
      getItemInfos: (_caller, { itemIds }) => ratingsOf(store, itemIds),
    }),
    ...writes({
      async rate(caller, { stars, itemId, userId }) {
        if (stars < 1 || stars > mostStars) throw new Refused('impossible', 'That many stars')
        const own = await caller.ownToKeep(userId)
        if (!(await isParent(store, itemId, ['Topic', 'Card']))) {
          throw new Refused('impossible', 'There is nothing to rate')
        }
        await attempts.count(`ratings of ${own}`, mostRated)
        await store.put('Rating', { itemId, userId: own, stars }, 'itemId', 'userId')
        await thinCrowd(store, 'Rating', itemId, caller, own)
        return (await ratingsOf(store, [itemId]))[0]
      },
    }),
    ...once({
      sendFeedback: async (
        caller,
        { userId, cardId, title, description, email, userName, appName },
      ) =>
        keep(caller, {
          userId: await caller.own(userId),
          cardId,
          title,
          text: description,
          email,
          name: userName,
          app: appName,
        }),
      async sendFeedBackAboutApp(caller, { text, appName, email }) {
        await keep(caller, { text, app: appName, email })
      },
    }),
  }
}
