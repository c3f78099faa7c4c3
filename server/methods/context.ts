import type { RateLimits } from '../callers/rate-limits'
import type { Content } from '../data/content'
import type { LearnerRows } from '../data/learner-rows'
import type { Live } from '../data/live'
import type { Outbox } from '../data/outbox'
import type { People } from '../data/people'
import type { Talks } from '../data/talks'
import type { TopicChanges } from '../data/topic-changes'
import type { Uploads } from '../data/uploads'
import type { Lookups } from '../outside/lookups'
import type { OutsideSources } from '../outside/outside-sources'
import type { Push } from '../outside/push'
import type { SocialNetwork } from '../outside/social-network'
import type { SearchIndex } from '../store/search-index'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'

/** What the methods work with. */
export interface ServiceContext {
  readonly store: Store
  readonly tables: Tables
  readonly rateLimits: RateLimits
  readonly learnerRows: LearnerRows
  readonly people: People
  readonly content: Content
  readonly live: Live
  readonly searchIndex: SearchIndex
  readonly talks: Talks
  readonly topicChanges: TopicChanges
  readonly uploads: Uploads
  readonly outbox: Outbox
  /** Missing if push messages aren't configured. */
  readonly push?: Push
  /** The version of the phone apps in the stores. Learners with older ones are told about it. */
  readonly newestApp?: string
}

/** Services of others, which only methods with `asksOtherServices` can use. */
export interface OtherServices {
  /** Services with card sets, by their codes. */
  readonly outsideSources: OutsideSources
  /** Missing if no social network is configured. */
  readonly socialNetwork?: SocialNetwork
  readonly lookups: Lookups
}
