/*
 * Connects the tutorial's view to the places it leads to: both ways out go home, and one of them
 * starts the tour there.
 */
import { goTo } from '../../core/places'
import { preferences } from '../../device/preferences'
import { Activity } from '../../frame/activity'
import { isTourSeen } from '../../frame/tour'
import { TutorialView } from './tutorial-view'

/** Shows the tutorial. The menu marks it as new until it was opened. */
export class TutorialActivity extends Activity<'tutorial'> {
  readonly view = new TutorialView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('skip', () => goTo({ name: 'home' }))
    this.when('tour', () => goTo({ name: 'home', hasTour: true }))
  }

  protected override async loadData() {
    await preferences.set('show_tutorial_new-tutorial', 'new-tutorial')
    // The view begins without the offer, so the tour's button can only appear after this check.
    this.view.offersTour = !(await isTourSeen('home'))
  }
}
