/*
 * A dialog with one text field that answers the trimmed name. The save button and the enter key
 * both lead to `save`, while cancelling hides the dialog without a value.
 */
import { html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../texts'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/text-field'

/** Asks for the name of a topic, and answers it. */
@customElement('app-topic-name')
export class TopicName extends Dialog<string> {
  override heading = text('newTopicTitle')
  /**
   * A name set before opening appears in the field.
   */
  @property() name = ''

  protected override content() {
    return html`<app-text-field
      autofocus
      label=${text('topicName')}
      .value=${this.name}
      @input=${(event: Event) => {
        this.name = (event.target as HTMLInputElement).value
      }}
      @enter=${this.save}
    ></app-text-field>`
  }

  protected override footer() {
    return html`<app-button look="secondary" @click=${() => this.hide()}>${text('cancel')}</app-button>
      <app-button ?disabled=${!this.name.trim()} @click=${this.save}>${text('save')}</app-button>`
  }

  /**
   * The enter key gets here even while the button is disabled, so a blank name has to be stopped
   * here too.
   */
  private save() {
    const name = this.name.trim()
    if (name) this.hide(name)
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-topic-name': TopicName
  }
}
