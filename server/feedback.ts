import { type Desk, once, reads, writes } from './methods'
import { ratingOf } from './ratings'
import { Refused } from './refused'

const mostStars = 5
/** Nobody types more than this. */
const longest = 20_000

/** What learners think of the content and of the app. */
export function feedback({ store }: Desk) {
  async function keep(fields: Readonly<Record<string, string | undefined>>) {
    const id = await store.newId()
    const cut = Object.entries(fields).map(([name, value]) => [name, value?.slice(0, longest)])
    await store.put('Feedback', { id, time: Date.now(), ...Object.fromEntries(cut) })
    return id
  }

  return {
    ...reads({
      getItemInfos: (_caller, { itemIds }) => Promise.all(itemIds.map(id => ratingOf(store, id))),
    }),
    ...writes({
      async rate(caller, { stars, itemId, userId }) {
        if (stars < 1 || stars > mostStars) throw new Refused('impossible', 'That many stars')
        const own = await caller.own(userId)
        await store.put('Rating', { itemId, userId: own, stars }, 'itemId', 'userId')
        return ratingOf(store, itemId)
      },
    }),
    ...once({
      sendFeedback: async (
        caller,
        { userId, cardId, title, description, email, userName, appName },
      ) =>
        keep({
          userId: await caller.own(userId),
          ...{ cardId, title, text: description, email, name: userName, app: appName },
        }),
      async sendFeedBackAboutApp(_caller, { text, appName, email }) {
        await keep({ text, app: appName, email })
      },
    }),
  }
}
