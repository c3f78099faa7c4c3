/*
 * Draws one folder: the topic list gets the first shelf, and `hasOptions` adds a button that tells
 * `options`. Loading and loaded states share the same content.
 */
import { html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { cardScreen, View } from '../../frame/view'
import { text } from '../../texts'
import '../../widgets/controls/icon-button'
import { tell } from '../../widgets/tell'
import './topic-list'
import type { Shelf, TopicList } from './topic-list'

/** The topics in a folder. */
@customElement('app-category')
export class CategoryView extends View {
  declare readonly tells: View['tells'] & TopicList['tells'] & { options: undefined }

  @property({ attribute: false }) shelves: readonly Shelf[] = []
  @property({ type: Boolean }) admin = false
  @property({ type: Boolean }) hasOptions = false

  protected override actions() {
    return html`${
      this.hasOptions
        ? html`<app-icon-button
            icon="options"
            label=${text('setting')}
            @click=${() => tell(this, 'options')}
          ></app-icon-button>`
        : nothing
    }`
  }

  /**
   * Only the first shelf is read, and the list takes its fields apart at once, so `shelves` needs
   * an entry before the first render.
   */
  protected override content() {
    return html`<app-topic-list
      .shelf=${this.shelves[0]!}
      ?admin=${this.admin}
    ></app-topic-list>`
  }

  static override styles = [View.styles, cardScreen]

  /** The list shows its own loading state. */
  protected override waiting() {
    // A shelf without `topics` makes the list draw grey rows, so nothing else is needed here.
    return this.content()
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-category': CategoryView
  }
}
