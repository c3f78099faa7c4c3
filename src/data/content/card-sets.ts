import { appId } from '../../core/edition'
import { unpackCard } from '../../model/card-texts'
import { SetSource, SourceCode } from '../../model/codes'
import { EditionConfig } from '../../model/edition'
import { type Card, Topic } from '../../model/records'
import { ask, call } from '../../remote'
import { learner } from '../learner'

/** Another service whose card sets can be imported. */
export interface OutsideSource {
  code: number
  name: string
  /** Where learners let it show their private sets; empty where that isn't possible. */
  signInPage: string
}

const names: Readonly<Record<number, string>> = {
  [SetSource.quizlet]: 'Quizlet',
  [SetSource.courseHero]: 'CourseHero',
}

/** What the study service is connected with; nothing while it can't be asked. */
export async function loadOutsideSources(): Promise<OutsideSource[]> {
  try {
    const { result } = await ask('getImportSources', {})
    return result.flatMap(({ authValue6: code, authText1: signInPage }) => {
      const name = names[code]
      return name ? { code, name, signInPage } : []
    })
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

/** Card sets about something or, `byAccount`, those of somebody at another service. */
export function findCardSets({ words, source, byAccount }: SetSearch): Promise<Topic[]> {
  const search = `${words} ${EditionConfig.appName.toLowerCase()}`
  return call('getImportCardSets', { search, source, isAuthorized: byAccount })
}

export async function loadSetCards(set: Topic, source: number): Promise<Card[]> {
  const args = { setId: set.importedId!, source, ownerName: set.userId }
  return (await call('getCardsByUserName', args)).map(unpackCard)
}

/** Puts a copy among the learner's own topics. One that is there already stays the only one. */
export async function importCardSet(set: Topic, source: number, search: string): Promise<Topic> {
  const { ownCards, ownTopics, owner } = learner()
  const stored = await call(
    'getImportCardsetContent',
    { userId: owner.userId, set: Topic.copy(set, { appId: appId(), cards: [] }), source, search },
    { loading: false },
  )
  if (!stored) throw new Error('The set has no cards')
  await ownCards.accept(stored.cards)
  await ownTopics.accept([stored])
  return { ...stored, database: SourceCode.own }
}
