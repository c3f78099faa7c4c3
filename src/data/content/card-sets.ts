import { AppConstants } from '../../../shared/basics/constants'
import { EditionConfig } from '../../../shared/editions/config'
import { unpackCard } from '../../../shared/learning/card-texts'
import { importSourceName } from '../../../shared/learning/settings'
import { Card, Topic } from '../../../shared/records'
import { SourceCode, TopicStatus } from '../../../shared/records/codes'
import { columnNames } from '../../../shared/records/row'
import { mostCards, partLength } from '../../../shared/wire/limits'
import { appId } from '../../core/edition'
import { fire } from '../../core/events'
import { perSession, userId } from '../../core/session'
import { ask, call, callForReply } from '../../remote'
import { learner } from '../learner/learner'
import { changeOwnTopic } from './own-topics'
import { asRead, loadWaitingTopics } from './waiting'

/** Another service from which card sets can be imported. */
export interface OutsideSource {
  code: number
  name: string
  /** Where learners allow access to their private sets; empty if the service has no such page. */
  signInPage: string
}

/** The services that the study service is connected with; none when it can't be reached. */
export async function loadOutsideSources(): Promise<OutsideSource[]> {
  try {
    const { result } = await ask('getImportSources', {})
    return result.map(({ authValue6: code, authText1: signInPage }) => ({
      code,
      name: importSourceName(code),
      signInPage,
    }))
  } catch (error) {
    console.warn(error)
    return []
  }
}

export interface SetSearch {
  words: string
  source: number
  byAccount: boolean
}

/** Finds card sets by words or, with `byAccount`, by their owner's account at another service. */
export function findCardSets({ words, source, byAccount }: SetSearch): Promise<Topic[]> {
  const search = `${words} ${EditionConfig.appName.toLowerCase()}`
  return call('getImportCardSets', { search, source, isAuthorized: byAccount })
}

export async function loadSetCards(set: Topic, source: number): Promise<Card[]> {
  const args = { setId: set.importedId!, source, ownerName: set.userId }
  return (await call('getCardsByUserName', args)).map(unpackCard)
}

/**
 * Copies a set to the learner's own topics. If it was imported before, the copy gets what its author has changed since.
 */
export async function importCardSet(set: Topic, source: number, search: string): Promise<Topic> {
  const { ownCards, ownTopics, owner } = learner()
  const reply = await callForReply(
    'getImportCardsetContent',
    { userId: owner.userId, set: Topic.copy(set, { appId: appId(), cards: [] }), source, search },
    { loading: false },
  )
  const stored = reply.result
  if (!stored) throw new Error('The set has no cards')
  await ownCards.accept(stored.cards)
  await ownTopics.accept([stored], reply)
  // Of a very large set, this was only the first part.
  if (stored.cards.length >= partLength) void learner().synchronise()
  return { ...stored, database: SourceCode.own }
}

/** Which of several sets is being imported. */
export interface ImportStep {
  readonly set: Topic
  readonly position: number
  readonly count: number
}

const importing = perSession((): { step?: ImportStep } => ({}))

/** The running import of the learner, whichever screen began it. */
export const importStep = () => importing().step

/**
 * Copies card sets one after the other, also if the learner leaves the screen. `LearnerDataChangedEvent` tells of each.
 * Returns those that failed.
 */
export async function importCardSets(
  wanted: readonly Topic[],
  { source, words }: SetSearch,
): Promise<readonly Topic[]> {
  const run = importing()
  const { signal, userId } = learner().owner
  const goTo = (step?: ImportStep) => {
    run.step = step
    fire('LearnerDataChangedEvent')
  }
  goTo({ set: wanted[0]!, position: 1, count: wanted.length })
  const failed: Topic[] = []
  try {
    // Of an earlier copy, what was practised, marked or noted stays, also if its author has removed it.
    if (wanted.some(({ isNewer }) => isNewer)) {
      const { boxes, notes, progress } = learner()
      await Promise.all([boxes, notes, progress].map(table => table.synchronise()))
    }
    const plain = wanted.map(set => Topic.copy(set, { cards: [] }))
    const sets = await call('importCardSets', { userId, sets: plain, source }, { loading: false })
    for (const [index, set] of sets.entries()) {
      if (signal.aborted) break
      goTo({ set, position: index + 1, count: sets.length })
      await importCardSet(set, source, words).catch(error => {
        console.warn(error)
        failed.push(set)
      })
    }
    return failed
  } catch (error) {
    console.warn(error)
    return wanted
  } finally {
    goTo()
  }
}

/** What everybody can import at once, in characters, with what each card has beside its texts. */
const longestShared = 3_500_000

/** Whether others could read and import the topic as a whole. */
export async function canBeShared({ id }: Topic): Promise<boolean> {
  const columns = columnNames(Card)
  const sql = `SELECT count(*) AS cards, sum(length(concat_ws('', ${columns}))) AS length
    FROM Card WHERE parentId = ?`
  const [row] = await learner().owner.databases.learner.query(sql, [id])
  return Number(row!.cards) <= mostCards && Number(row!.length) <= longestShared
}

/** Offers the learner's topic to all others. They can find it after an administrator has approved it. */
export const shareOwnTopic = (topic: Topic): Promise<Topic> =>
  changeOwnTopic(topic, { status: TopicStatus.waiting })

/** The card sets that wait for approval by an administrator. */
export const loadWaitingSets = (): Promise<Topic[]> =>
  loadWaitingTopics(AppConstants.myDataRootId, AppConstants.myDataRootId)

/** Returns whether the set is public now. */
export const approveSet = async (topic: Topic): Promise<boolean> =>
  (await call('approveTopic', { userId: userId(), topic: asRead(topic) })) > 0
