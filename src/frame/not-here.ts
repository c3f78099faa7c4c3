import { html } from 'lit'
import { customElement } from 'lit/decorators.js'
import type { Place } from '../core/places'
import { text } from '../texts'
import { Activity } from './activity'
import { View } from './view'

@customElement('app-not-here')
class NotHereView extends View {
  protected override content() {
    return html`<p class="notice">${text('contentInProgressLater')}</p>`
  }
}

/** Stands in for a screen that isn't built yet. */
export class NotHereActivity extends Activity {
  readonly view = new NotHereView()

  constructor(place: Place, title: string) {
    super(place)
    this.view.heading = title
  }
}
