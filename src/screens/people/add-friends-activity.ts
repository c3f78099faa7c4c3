/*
 * Supplies the view for finding friends with people: matches for the typed words, or strangers as
 * suggestions when there are none. The view's events arrive in `bindEvents`, and `find` and
 * `suggest` answer by giving the view a new listing. `hasSearched` is kept on the view, and
 * `loadData` checks it so that suggestions don't replace search results.
 */
import { allFriendIds, socialOf } from '../../../shared/people/users'
import type { Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { currentUser } from '../../core/session'
import { isFriend } from '../../data/people/friends'
import { findPeople, somePeople } from '../../data/people/people'
import { Listing } from '../../data/sync/listing'
import { Activity } from '../../frame/activity'
import { AddFriendsView } from './add-friends-view'
import { befriend } from './befriend'

/** With more friends than this, nobody is suggested. */
const enoughFriends = 50

export class AddFriendsActivity extends Activity<'addFriends'> {
  readonly view = new AddFriendsView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('person', person => panels.person(person))
    this.when('add-friend', person => befriend(person, this.place))
    this.when('find', words => this.find(words))
    this.onOtherData()
  }

  override onBack() {
    super.onBack()
    if (this.place.fromChats) panels.chats()
  }

  protected override async loadData() {
    this.view.heading = text('addFriends').trim()
    if (!this.view.hasSearched) this.suggest()
  }

  private find(words: string) {
    // Clearing the field gives an empty string, which resets this flag and brings the suggestions
    // back.
    this.view.hasSearched = words !== ''
    if (words) this.view.people = listOf(() => findPeople(words))
    else this.suggest()
  }

  private suggest() {
    const count = allFriendIds(socialOf(currentUser())).length
    const strangers = async () => {
      // Friends may be among the people found and are filtered out below, so their count is added
      // to the request. With 4 friends it asks for 19, and 15 remain even if all 4 are included;
      // with 20 it asks for 30, and 10 remain.
      const found = await somePeople(count + (count < 10 ? 15 : 10))
      return found.filter(({ userId }) => !isFriend(userId))
    }
    // 49 friends still get suggestions. From 50 on the view receives undefined and shows no list.
    this.view.people = count < enoughFriends ? listOf(strangers) : undefined
  }
}

/**
 * `load` returns no cursor, so the whole answer forms a single page.
 */
const listOf = (load: () => Promise<readonly Profile[]>) =>
  new Listing<Profile>({
    idOf: ({ userId }) => userId,
    load: async () => ({ items: await load() }),
  })
