/*
 * Shows a notice under the given title in place of a screen's content.
 */
import { html } from 'lit'
import { customElement } from 'lit/decorators.js'
import type { Place } from '../core/places'
import { text } from '../texts'
import { Activity } from './activity'
import { View } from './view'

@customElement('app-not-here')
class NotHereView extends View {
  /**
   * `hasBack` is assigned after `super()` has returned, so the constructor of `View` can't see the
   * value passed here.
   */
  constructor(protected override hasBack: boolean) {
    super()
  }

  protected override content() {
    return html`<app-empty .text=${text('contentInProgressLater')}></app-empty>`
  }
}

/** Stands in for a screen that isn't built yet. */
export class NotHereActivity extends Activity {
  readonly view: View

  constructor(place: Place, title: string) {
    super(place)
    // `home` gets false, other places true.
    this.view = new NotHereView(place.name !== 'home')
    this.view.heading = title
  }
}
