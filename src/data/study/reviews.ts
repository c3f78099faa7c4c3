import { fire } from '../../core/events'
import type { CardIds } from '../../core/places'
import { settings } from '../../core/settings'
import { network } from '../../device/network'
import { Day } from '../../model/basics/day'
import { groupBy } from '../../model/basics/group'
import { laterThan } from '../../model/basics/merge'
import { countQuestions, type DueText, reviewsOf } from '../../model/learning/review-plan'
import { type Card, CardProgress } from '../../model/records'
import { SourceCode } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import { ask } from '../../remote'
import { loadCards } from '../content/cards'
import { learner } from '../learner/learner'
import { databases } from '../sync/databases'

/**
 * The next cards to review on a day, the most urgent first. Cards that aren't on the device or that
 * `askable` leaves out are skipped.
 */
export async function cardsToReview(
  day: number,
  most: number,
  askable: (cards: readonly Card[]) => Promise<readonly Card[]> = async cards => cards,
): Promise<CardIds> {
  const { days, progress } = learner()
  const today = Day.start(Date.now())
  const [records, plan, reviewed, counts] = await Promise.all([
    progress.due(Day.add(day, 1)),
    days.texts(day),
    days.reviewed(today),
    days.reviews(day, day),
  ])
  const texts = [...plan.values()].flat()
  const short = records.filter(({ cardType }) => cardType !== 1)
  const due = reviewsOf(day, short, plan, settings(), today, reviewed)
  // When the day's work is done, the learner may also do what was moved to later days.
  const asked = counts.get(day)
  const toRead = asked ? (plan.get(day) ?? []) : texts
  const all = due.length + countQuestions(texts)
  for (const game of gamesOf(due, toRead, asked ?? all, most)) {
    const found = await findCards(game, askable)
    if (found.size) return found
  }
  return new Map()
}

/**
 * Splits the reviews into games of equal length, so that no game has only a few leftover questions.
 * Each text comes with short questions, as long as there are any.
 */
function* gamesOf(
  short: readonly CardProgress[],
  texts: readonly DueText[],
  asked: number,
  most: number,
) {
  const size = Math.ceil(asked / Math.ceil(asked / most))
  let left = asked - countQuestions(texts)
  for (let start = 0, game = 0; start < short.length || game < texts.length; game++) {
    const own = texts.slice(game, game + 1)
    let count = Math.max(size - countQuestions(own), 0)
    if (game >= texts.length - 1 && left - count < size / 2) count = Math.max(count, left)
    left -= count
    yield [...short.slice(start, start + count), ...own.map(({ progress }) => progress)]
    start += count
  }
}

async function findCards(
  due: readonly CardProgress[],
  askable: (cards: readonly Card[]) => Promise<readonly Card[]>,
): Promise<CardIds> {
  const found = new Map<number, Id[]>()
  for (const [database, records] of groupBy(due, ({ dataType }) => dataType)) {
    const cards = await loadCards(
      database,
      records.map(({ cardId }) => cardId!),
    )
    const known = cards.map(({ id }) => id!)
    const asked = (await askable(cards)).map(({ id }) => id!)
    if (asked.length) found.set(database, asked)
    const missing = records.filter(({ cardId }) => !known.includes(cardId!))
    await forget(database, missing)
  }
  return found
}

/**
 * Removes the reviews of questions that the content no longer has, so that no day announces them.
 * Questions that were only missing on this device are fetched. Call when the content is complete.
 */
export async function forgetDeletedCards() {
  const database = SourceCode.content
  const { progress } = learner()
  const { values } = await databases().content.read(
    'SELECT value FROM json_each(?) WHERE value NOT IN (SELECT id FROM Card)',
    [await progress.planned(database)],
  )
  if (!values.length || !network.isOnline) return
  const records = await progress.ofCards(values.map(String))
  for (const { id } of await loadCards(database, [...records.keys()])) records.delete(id!)
  if (await forget(database, [...records.values()])) fire('LearnerDataChangedEvent')
}

/** Removes the review date of cards that were deleted. Returns whether there were any. */
async function forget(database: number, missing: readonly CardProgress[]) {
  if (!missing.length) return false
  const ids = missing.map(({ cardId }) => cardId!)
  const gone = await goneAmong(database, ids).catch((): Id[] => [])
  await learner().progress.save(
    ...missing
      .filter(({ cardId }) => gone.includes(cardId!))
      .map(record =>
        CardProgress.copy(record, { reviewDate: 0, lastUpdate: laterThan(record.lastUpdate) }),
      ),
  )
  return gone.length > 0
}

/** A missing card may just not have been downloaded yet. This returns only those that were really deleted. */
async function goneAmong(database: number, ids: Id[]): Promise<Id[]> {
  const { owner, ownTopics } = learner()
  if (database === SourceCode.own) {
    return !owner.hasAccount || (await ownTopics.isKnown()) ? ids : []
  }
  if (database !== SourceCode.content || !network.isOnline) return []
  const { result } = await ask('getSpecificCardsById', { ids, missingIds: ids, since: -1 })
  return ids.filter(id => result.get(id)?.status !== 1)
}
