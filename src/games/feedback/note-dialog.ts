import { html } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { withBoth } from '../../../shared/learning/notes'
import { text } from '../../../shared/texts'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/text-field'
import { toast } from '../../widgets/dialogs/toast'

/**
 * A dialog to edit the note on a card. If a newer saved note arrives while the learner is typing, both
 * texts are kept.
 */
@customElement('app-note-dialog')
export class NoteDialog extends Dialog<string> {
  override heading = text('note')
  @property() saved = ''

  /** The typed text; undefined until the learner types. */
  @state() private typed?: string
  /** The saved note at the time when the learner began to type. */
  private seen = ''

  protected override closesOnBackground = false

  protected override content() {
    return html`<app-text-field
      autofocus
      rows="4"
      placeholder=${text('notePlaceholder')}
      .value=${this.typed ?? this.saved}
      @input=${(event: Event) => {
        if (this.typed === undefined) this.seen = this.saved
        this.typed = (event.target as HTMLInputElement).value
      }}
    ></app-text-field>`
  }

  protected override footer() {
    return html`<app-button look="secondary" @click=${() => this.hide()}>${text('cancel')}</app-button>
      <app-button @click=${this.save}>${text('save')}</app-button>`
  }

  private save() {
    const { typed, saved, seen } = this
    const whole = typed?.trim() && saved !== seen ? withBoth(typed, saved) : (typed ?? saved)
    const note = whole.trim()
    if (note) this.hide(note)
    else toast(text('noteEmpty'))
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-note-dialog': NoteDialog
  }
}
