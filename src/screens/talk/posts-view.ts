/*
 * Shows the posts with a switch between those of everybody and one's own. The view doesn't change
 * `whose` itself: it tells the choice to its activity, which sets `whose` and `talk` together, so
 * that the switch and the list agree.
 */
import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import type { Talk } from '../../data/people/talk'
import { edgeToEdge, View } from '../../frame/view'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import { tell } from '../../widgets/tell'
import './talk'

/** Posts by the learners of this edition. */
@customElement('app-posts')
export class PostsView extends View {
  /**
   * Adds to the events of `View` rather than replacing them, so those stay typed here too.
   */
  declare readonly tells: View['tells'] & { 'whose-posts': 'all' | 'own' }

  @property({ attribute: false }) talk!: Talk
  @property() whose: 'all' | 'own' = 'all'

  /**
   * The switch is slotted into the talk and so stands above the entries, outside the part that
   * scrolls.
   */
  protected override content() {
    return html`<app-talk look="posts" .talk=${this.talk}>
      <app-segments
        label=${this.heading}
        .options=${[['all', text('allPosts')], ['own', text('ownPosts')]]}
        .value=${this.whose}
        @change=${(event: Event) => tell(this, 'whose-posts', (event.target as Segments<'all' | 'own'>).value!)}
      ></app-segments>
    </app-talk>`
  }

  static override styles = [
    View.styles,
    edgeToEdge,
    css`
      app-segments {
        box-sizing: border-box;
        width: 100%;
        max-width: calc(var(--page-width) + 2 * var(--space-4));
        margin-inline: auto;
        padding: var(--space-4) var(--space-4) 0;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-posts': PostsView
  }
}
