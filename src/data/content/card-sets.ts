import { AppConstants } from '../../../shared/basics/constants'
import { laterThan } from '../../../shared/basics/merge'
import { EditionConfig } from '../../../shared/editions/config'
import { unpackCard } from '../../../shared/learning/card-texts'
import { importSourceName } from '../../../shared/learning/settings'
import { type Card, Topic } from '../../../shared/records'
import { SourceCode, TopicStatus } from '../../../shared/records/codes'
import { partLength } from '../../../shared/wire/wire'
import { appId } from '../../core/edition'
import { userId } from '../../core/session'
import { ask, call, callForReply } from '../../remote'
import { learner } from '../learner/learner'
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

/** Copies a set to the learner's own topics. A set that was imported before isn't copied again. */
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

/** Offers the learner's topic to all others. They can find it after an administrator has approved it. */
export function shareOwnTopic(topic: Topic): Promise<void> {
  const lastUpdate = laterThan(topic.lastUpdate)
  return learner().ownTopics.save(Topic.copy(topic, { status: TopicStatus.waiting, lastUpdate }))
}

/** The card sets that wait for approval by an administrator. */
export const loadWaitingSets = (): Promise<Topic[]> =>
  loadWaitingTopics(AppConstants.myDataRootId, AppConstants.myDataRootId)

/** Returns whether the set is public now. */
export const approveSet = async (topic: Topic): Promise<boolean> =>
  (await call('approveTopic', { userId: userId(), topic: asRead(topic) })) > 0
