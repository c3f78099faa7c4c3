import { html } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { text } from '../texts'
import './button'
import { Dialog } from './dialog'
import './text-field'
import { toast } from './toast'

/** Takes a note on a card and answers its text. The saved note may arrive while the learner writes. */
@customElement('app-note-dialog')
export class NoteDialog extends Dialog<string> {
  override heading = text('note')
  @property() saved = ''

  /** What the learner typed; nothing until then. */
  @state() private typed?: string

  protected override closesOnBackground = false

  protected override content() {
    return html`<app-text-field
      autofocus
      rows="4"
      placeholder=${text('notePlaceholder')}
      .value=${this.typed ?? this.saved}
      @input=${(event: Event) => {
        this.typed = (event.target as HTMLInputElement).value
      }}
    ></app-text-field>`
  }

  protected override footer() {
    return html`<app-button look="secondary" @click=${() => this.hide()}>${text('cancel')}</app-button>
      <app-button @click=${this.save}>${text('save')}</app-button>`
  }

  private save() {
    const note = (this.typed ?? this.saved).trim()
    if (note) this.hide(note)
    else toast(text('noteEmpty'))
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-note-dialog': NoteDialog
  }
}
