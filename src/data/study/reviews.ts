import { Day } from '../../../shared/basics/day'
import { groupBy, inParts } from '../../../shared/basics/group'
import { within } from '../../../shared/basics/within'
import { byUrgency, countQuestions } from '../../../shared/learning/review-plan'
import type { Card, CardProgress } from '../../../shared/records'
import { CardType, SourceCode, Status } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { mostIds } from '../../../shared/wire/limits'
import { fire } from '../../core/events'
import type { CardIds } from '../../core/places'
import { settings } from '../../core/settings'
import { network } from '../../device/network'
import { ask } from '../../remote'
import { loadCards } from '../content/cards'
import { missingPacked } from '../content/packed'
import type { DuePassage } from '../learner/due-reviews'
import { learner } from '../learner/learner'

/** How long a review waits until the service has said which of its questions were deleted. */
const timeoutMs = 3000

/**
 * The next cards to review on a day, the most urgent first. Cards that aren't on the device or that
 * `askable` leaves out are skipped. `passages` tells whether these come too, or alone.
 */
export async function cardsToReview(
  day: number,
  most: number,
  askable: (cards: readonly Card[]) => Promise<readonly Card[]> = async cards => cards,
  passages: 'with' | 'without' | 'only' = 'with',
): Promise<CardIds> {
  const { due } = learner()
  const today = Day.start(Date.now())
  const until = Day.add(day, 1)
  const [cards, found] = await Promise.all([due.cards(until), due.passages(until)])
  const isThen = ({ reviewDate }: CardProgress) => day <= today || reviewDate >= day
  const short = cards.filter(card => card.cardType !== CardType.passage && isThen(card))
  const ownPassages = found
    .filter(({ progress }) => isThen(progress))
    .sort((a, b) => a.progress.reviewDate - b.progress.reviewDate)
  const games = gamesOf(
    passages === 'only' ? [] : byUrgency(short, settings(), day),
    passages === 'without' ? [] : ownPassages,
    most,
  )
  for (const game of games) {
    const playable = await findCards(game, askable)
    if (playable.size) return playable
  }
  return new Map()
}

/**
 * Splits the reviews into games of `most` questions. Each passage comes with short questions, as long as there
 * are any. Only a longer passage makes a longer game.
 */
function* gamesOf(short: readonly CardProgress[], passages: readonly DuePassage[], most: number) {
  const left = { short: [...short], passages: [...passages] }
  while (left.short.length || left.passages.length) {
    const own = left.passages.splice(0, 1)
    const cards = left.short.splice(0, Math.max(most - countQuestions(own), 0))
    while (
      !left.short.length &&
      left.passages.length &&
      cards.length + countQuestions([...own, left.passages[0]!]) <= most
    ) {
      own.push(left.passages.shift()!)
    }
    yield [...cards, ...own.map(({ progress }) => progress)]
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
    await within(timeoutMs, forget(database, missing), undefined)
  }
  return found
}

/**
 * Suspends the reviews of questions that the content lacks, so that no day counts them, and resumes them once the
 * questions are back. Questions that only this device lacks are fetched. Call this when the content is complete, and
 * when answers have arrived from other devices, whose content may differ.
 */
export async function followContent() {
  const database = SourceCode.content
  const { due } = learner()
  const [planned, suspended] = await Promise.all([due.planned(database), due.suspended()])
  const missing = await missingPacked([...planned, ...suspended])
  const gone = suspended.filter(id => missing.has(id))
  const unknown = planned.filter(id => missing.has(id) && !suspended.includes(id))
  for (const part of network.isOnline ? inParts(unknown, mostIds) : []) {
    const found = new Set((await loadCards(database, part)).map(({ id }) => id))
    gone.push(
      ...(await goneAmong(
        database,
        part.filter(id => !found.has(id)),
      )),
    )
  }
  const isOther = gone.length !== suspended.length || gone.some(id => !suspended.includes(id))
  if (!isOther) return
  await due.suspend(gone)
  fire('LearnerDataChangedEvent')
}

/** Suspends the reviews of cards that were deleted. */
async function forget(database: number, missing: readonly CardProgress[]) {
  const ids = missing.map(({ cardId }) => cardId!)
  const gone = ids.length ? await goneAmong(database, ids).catch((): Id[] => []) : []
  const { due } = learner()
  if (gone.length) await due.suspend([...(await due.suspended()), ...gone])
}

/** A missing card may just not have been downloaded yet. This returns only those that were really deleted. */
async function goneAmong(database: number, ids: Id[]): Promise<Id[]> {
  if (database !== SourceCode.content || !network.isOnline) return []
  const { result } = await ask('getSpecificCardsById', { ids, missingIds: ids, since: -1 })
  return ids.filter(id => result.get(id)?.status !== Status.published)
}
