/*
 * Connects the list of challenges with the rest of the app. It fills the view with the lists, the
 * tab to show and an unfinished run, and turns what the view tells into a change of place, a
 * result panel or a resumed game. Without a login the view gets no lists, which it takes as the
 * sign to ask for an account.
 */
import { text } from '../../../shared/texts'
import { on } from '../../core/events'
import { goTo } from '../../core/places'
import { isLoggedIn } from '../../core/session'
import { attempt, withLoading } from '../../core/ui'
import { challenges, refreshChallenges, sendPlayed } from '../../data/challenges/challenges'
import { Activity } from '../../frame/activity'
import { findRunning, play } from './begin'
import { ChallengeView } from './challenge-view'
import { openResult } from './result-panel'

/** The last selected tab, for when the learner comes back to this place. */
const tabs = new WeakMap<object, number>()

export class ChallengeActivity extends Activity<'challenge'> {
  readonly view = new ChallengeView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('open-challenge', couple => attempt(() => withLoading(() => openResult(couple))))
    this.when('show-list', tab => {
      tabs.set(this.place, tab)
      this.view.tab = tab
    })
    this.when('new-challenge', () => goTo({ name: 'newChallenge', previous: this.place }))
    this.when('go-on', () => this.view.running && play(this.view.running))
    this.onOtherData()
    on('NoticeEvent', refreshChallenges, this.signal)
  }

  protected override async loadData() {
    const { place, view } = this
    view.heading = text('challenge')
    // A tab chosen here before wins over the one the place asks for. With `??`, a remembered 0
    // counts as a choice too.
    view.tab = tabs.get(place) ?? place.tab ?? 0
    if (!isLoggedIn()) {
      view.lists = []
      return
    }
    view.lists = challenges()
    // Lists from an earlier visit may have changed since.
    refreshChallenges()
    view.running = await findRunning()
    void sendPlayed()
  }
}
