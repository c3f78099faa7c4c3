import { html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { withBoth } from '../../../shared/learning/notes'
import { text } from '../../../shared/texts'
import type { Form } from '../../frame/kept-form'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/text-field'
import { toast } from '../../widgets/dialogs/toast'

export { dropForm, keptForm } from '../../frame/kept-form'

interface NoteDraft {
  readonly typed: string
  /** The saved note at the time when the learner began to type. */
  readonly seen: string
}

/**
 * A dialog to edit the note on a card. If a newer saved note arrives while the learner is typing, both
 * texts are kept.
 */
@customElement('app-note-dialog')
export class NoteDialog extends Dialog<string> {
  override heading = text('note')
  @property() saved = ''

  /** Undefined until the learner types. */
  @property({ attribute: false }) draft?: NoteDraft
  keep?: Form['keep']

  protected override closesOnBackground = false

  protected override content() {
    return html`<app-text-field
      autofocus
      rows="4"
      placeholder=${text('notePlaceholder')}
      .value=${this.draft?.typed ?? this.saved}
      @input=${(event: Event) => {
        const typed = (event.target as HTMLInputElement).value
        this.draft = { typed, seen: this.draft?.seen ?? this.saved }
        this.keep?.(this.draft)
      }}
    ></app-text-field>`
  }

  protected override footer() {
    return html`<app-button look="secondary" @click=${() => this.hide()}>${text('cancel')}</app-button>
      <app-button @click=${this.save}>${text('save')}</app-button>`
  }

  private save() {
    const { draft, saved } = this
    const { typed, seen } = draft ?? {}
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
