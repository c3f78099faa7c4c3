/*
 * Fills the view with the stored intervals as texts, and on the view's `save` event parses them
 * and changes the learner's settings. The typed values stay in the view throughout, so a rejected
 * entry can be corrected in place.
 */
import { reviewDays } from '../../../shared/learning/settings'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { attempt, ui } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import { Activity } from '../../frame/activity'
import { readIntervals } from './intervals'
import { IntervalsView } from './intervals-view'

/** Lets the learner set the review interval of each box. Reviews that are already planned don't change. */
export class IntervalsActivity extends Activity<'intervals'> {
  readonly view = new IntervalsView()

  protected override bindEvents() {
    super.bindEvents()
    this.view.intervals = [1, 2, 3, 4, 5].map(box => String(reviewDays(settings(), box)))
    this.when('save', () => this.save())
  }

  private async save() {
    const { view } = this
    const { days, problem } = readIntervals(view.intervals)
    // Nothing is stored unless all the values pass.
    if (problem) return ui.toast(text(problem))
    const [box1Review, box2Review, box3Review, box4Review, boxnReview] = days
    const changes = { box1Review, box2Review, box3Review, box4Review, boxnReview }
    view.isSaving = true
    // `isChanged` is cleared only once the change has gone through, so after a failure the save
    // button remains.
    await attempt(async () => {
      await learner().settings.change(changes)
      view.isChanged = false
      ui.toast(text('successfullyDone'))
    })
    view.isSaving = false
  }
}
