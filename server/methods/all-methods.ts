import { ownAccount, signingIn } from './accounts'
import { activities } from './activities'
import { cardSets, setImports } from './card-sets'
import { challenges, couples } from './challenges'
import { courses, members, news } from './classes'
import { conversations } from './conversations'
import { comments, posts, writing } from './discussions'
import { feedback, ratings } from './feedback'
import { friends } from './friends'
import { lookups } from './lookups'
import type { Methods } from './method'
import { notices } from './notices'
import { profiles, settings } from './profiles'
import { allProgress, cardProgress, days, topicProgress } from './progress'
import { scores, statistics } from './statistics'
import { cards, ownTopics, topics } from './topics'

/** All methods of the service. The type makes sure that none is missing. */
export const allMethods: Methods = {
  ...activities,
  ...allProgress,
  ...cardProgress,
  ...cards,
  ...cardSets,
  ...challenges,
  ...comments,
  ...conversations,
  ...couples,
  ...courses,
  ...days,
  ...feedback,
  ...friends,
  ...lookups,
  ...members,
  ...news,
  ...notices,
  ...ownAccount,
  ...ownTopics,
  ...posts,
  ...profiles,
  ...ratings,
  ...scores,
  ...settings,
  ...setImports,
  ...signingIn,
  ...statistics,
  ...topicProgress,
  ...topics,
  ...writing,
}
