/*
 * Feeds the friends screen with the shared list of friends and turns the view's messages into
 * opening a person or the screen for adding friends.
 */
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { goTo } from '../../core/places'
import { friends } from '../../data/people/friends'
import { Activity } from '../../frame/activity'
import { FriendsView } from './friends-view'

export class FriendsActivity extends Activity<'friends'> {
  readonly view = new FriendsView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('person', person => panels.person(person))
    this.when('add', () => goTo({ name: 'addFriends', previous: this.place }))
    this.onOtherData()
  }

  protected override async loadData() {
    this.view.heading = text('friendActivities')
    const list = friends()
    // Subscribes only when the list is a different object, so a repeated load doesn't add a second
    // listener to the same one.
    if (this.view.friends !== list) list.onChange(() => this.view.requestUpdate(), this.signal)
    this.view.friends = list
    // Their progress may have changed, and some may have been added on another device.
    void list.catchUp()
  }
}
