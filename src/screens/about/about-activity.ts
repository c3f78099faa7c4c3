/*
 * Fills the About screen with two elements: one gets an HTML string through its `text` property,
 * the other is the rating card, which needs nothing from here.
 */
import { css, html } from 'lit'
import { customElement } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { Activity } from '../../frame/activity'
import { View } from '../../frame/view'
import { aboutText } from './about-text'
import '../../widgets/media/markup'
import './rating-card'

/** Information about the app and its makers. */
@customElement('app-about')
class AboutView extends View {
  override heading = text('aboutTitle')

  /**
   * The imports without names count for their effect: `./rating-card` registers its tag, without
   * which that element would stay empty.
   */
  protected override content() {
    return html`<app-markup .text=${aboutText()}></app-markup><app-rating-card></app-rating-card>`
  }

  static override styles = [
    View.styles,
    css`
      app-markup,
      app-rating-card {
        display: block;
        margin-bottom: var(--space-5);
        line-height: 1.7;
        overflow-wrap: anywhere;
      }
    `,
  ]
}

export class AboutActivity extends Activity<'about'> {
  readonly view = new AboutView()
}
