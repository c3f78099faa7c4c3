/*
 * Connects the screen for a new challenge to the data and the network. The view tells what the
 * learner wants, such as words to find or another opponent, and the handlers here answer by
 * setting properties of the view, which then renders again. Loading gives the view the friends,
 * some strangers and a first proposal, but only for a logged-in learner. Proposals come from a
 * stock that is asked for again once it is used up.
 */
import { allFriendIds, socialOf } from '../../../shared/people/users'
import type { Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { on } from '../../core/events'
import { goTo } from '../../core/places'
import { currentUser, isLoggedIn, userId } from '../../core/session'
import { waitingChallenges } from '../../data/challenges/challenges'
import { friends, isFriend } from '../../data/people/friends'
import { findPeople, meet, ownProfile, somePeople } from '../../data/people/people'
import { Listing } from '../../data/sync/listing'
import { Activity } from '../../frame/activity'
import { ask } from '../../remote'
import { fill } from '../../widgets/tell'
import { challenge } from './begin'
import { NewChallengeView } from './new-challenge-view'

/** Lets the learner choose opponents and the length of the challenge. */
export class NewChallengeActivity extends Activity<'newChallenge'> {
  readonly view = new NewChallengeView()

  /** Proposed opponents. Each is proposed once, until none are left. */
  private candidates: Profile[] = []

  protected override bindEvents() {
    super.bindEvents()
    this.when('find', words => this.find(words))
    this.when('add-friends', () => goTo({ name: 'addFriends', previous: this.place }))
    this.when('next-random', () => this.propose())
    this.when('show-challenges', () => goTo({ name: 'challenge', previous: this.place }))
    this.when('start', ({ opponents, options }) => challenge(opponents, options))
    this.onOtherData()
    on('NoticeEvent', () => this.count(), this.signal)
  }

  protected override async loadData() {
    const { view } = this
    view.heading = text('createNewChallenge')
    if (!isLoggedIn()) return
    view.own = ownProfile()
    const list = friends()
    // Data that come later leave what was found meanwhile.
    if (view.friends !== list) {
      view.friends = list
      list.onChange(() => view.requestUpdate(), this.signal)
      // Some may have been added on another device.
      void list.catchUp()
      // An empty search fills `others` with strangers. It runs in the same turn as the assignment
      // of `friends`, before the view renders, so the view can rely on both.
      this.find('')
      void this.propose()
    }
    void this.count()
  }

  private async count() {
    // If the request fails, the last known number stays.
    this.view.received = await waitingChallenges().catch(() => this.view.received)
  }

  protected override onNetworkStatus() {
    super.onNetworkStatus()
    if (!isLoggedIn()) return
    // A proposal that is already shown survives a change of the network. Only a missing one is
    // asked for.
    if (!this.view.random) void this.propose()
    void this.count()
  }

  private async propose() {
    const { view } = this
    fill(view, { searching: true, unreachable: false })
    try {
      if (!this.candidates.length) {
        const { experience } = ownProfile()
        const asked = { userId: userId(), experience, appId: appId() }
        const { result } = await ask('findRandomOpponent', asked)
        this.candidates = [...meet(result)]
      }
      // Takes one at random and removes it. With four left, the index is 0 to 3. If the service
      // found nobody, `found` is undefined and the view says so without calling it a failure.
      const [found] = this.candidates.splice(Math.floor(Math.random() * this.candidates.length), 1)
      view.random = found
    } catch (error) {
      console.warn(error)
      fill(view, { random: undefined, unreachable: true })
    }
    view.searching = false
  }

  private find(words: string) {
    const strangers = async () => {
      const friendIds = allFriendIds(socialOf(currentUser()))
      // Asks for as many more as there are friends, because these are filtered out: with 12
      // friends it asks for 62, so that 50 can remain.
      const found = await somePeople(50 + friendIds.length)
      return found.filter(({ userId }) => !friendIds.includes(userId))
    }
    const load = words ? () => findPeople(words) : strangers
    const { view } = this
    view.others = new Listing<Profile>({
      idOf: ({ userId }) => userId,
      load: async () => {
        const found = (await load()).filter(other => other.userId !== userId())
        // Counts only the new hits, not the earlier choices that are put in front of them.
        view.hasFound = found.length > 0
        // Opponents from an earlier search stay in view.
        const kept = view.chosen.filter(({ userId }) => !isFriend(userId))
        return { items: [...kept, ...found] }
      },
    })
    view.others.onChange(() => view.requestUpdate(), this.signal)
  }
}
