import { goTo } from '../../core/places'
import { preferences } from '../../device/preferences'
import { Activity } from '../../frame/activity'
import { TutorialView } from './tutorial-view'

/** Shows what the app can do. Home points to it until it was seen. */
export class TutorialActivity extends Activity<'tutorial'> {
  readonly view = new TutorialView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('skip', () => goTo({ name: 'home' }))
  }

  protected override async loadData() {
    await preferences.set('show_tutorial_new-tutorial', 'new-tutorial')
  }
}
