import type { Id } from '../src/model/fields'
import { ItemInfo } from '../src/model/records'
import { type Desk, once, reads, writes } from './methods'
import { Refused } from './refused'

const mostStars = 5
/** Nobody types more than this. */
const longest = 20_000

/** What learners think of the content and of the app. */
export function feedback({ store }: Desk) {
  function infoOf(itemId: Id) {
    const sql = 'SELECT count(*) AS count, avg(stars) AS rating FROM Rating WHERE itemId = ?'
    const { count, rating } = store.first<{ count: number; rating: number | null }>(sql, itemId)!
    return ItemInfo.create({ id: itemId, itemId, ratingNum: count, rating: rating ?? 0 })
  }

  function keep(fields: Readonly<Record<string, string | undefined>>) {
    const id = store.newId()
    const names = Object.keys(fields)
    const sql = `INSERT INTO Feedback(${names},id,time) VALUES(${names.map(() => '?')},?,?)`
    store.run(
      sql,
      ...Object.values(fields).map(value => value?.slice(0, longest) ?? null),
      id,
      Date.now(),
    )
    return id
  }

  return {
    ...reads({
      getItemInfos: (_caller, { itemIds }) => itemIds.map(infoOf),
    }),
    ...writes({
      rate(caller, { stars, itemId, userId }) {
        if (stars < 1 || stars > mostStars) throw new Refused('impossible', 'That many stars')
        store.run(
          'INSERT OR REPLACE INTO Rating VALUES(?, ?, ?)',
          itemId,
          caller.own(userId),
          stars,
        )
        return infoOf(itemId)
      },
    }),
    ...once({
      sendFeedback: (caller, { userId, cardId, title, description, email, userName, appName }) =>
        keep({
          userId: caller.own(userId),
          ...{ cardId, title, text: description, email, name: userName, app: appName },
        }),
      sendFeedBackAboutApp(_caller, { text, appName, email }) {
        keep({ text, app: appName, email })
      },
    }),
  }
}
