/*
 * A dialog with a list of text fields and a button that saves them. What is typed is kept by
 * position, parallel to the fields, and handed to the caller's function in that order. The answer
 * decides what follows: the form stays as it is, closes, or empties itself for the next entry.
 */
import { html } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { text } from '../texts'
import './button'
import { Dialog } from './dialog'
import './text-field'
import { toast } from './toast'

interface Field {
  label: string
  rows?: number
  /** Told to who leaves it empty; without it that is allowed. */
  missing?: string
}

/** Takes some texts. It is done when `save` has answered that all went well. */
@customElement('app-text-form')
export class TextForm extends Dialog {
  @property({ attribute: false }) fields: readonly Field[] = []
  @property({ attribute: false }) save!: (...texts: string[]) => Promise<boolean>
  /** Then stays open for the next one. */
  @property({ type: Boolean }) repeats = false

  /**
   * Starts empty and may be shorter than the fields; a position without an entry counts as an
   * empty text.
   */
  @state() private texts: readonly string[] = []
  @state() private isSaving = false

  protected override look = 'page' as const

  protected override content() {
    return html`<div style="display: grid; gap: var(--space-4)">
      ${this.fields.map(
        ({ label, rows }, position) => html`<app-text-field
          ?autofocus=${position === 0}
          label=${label}
          .rows=${rows}
          .value=${this.texts[position] ?? ''}
          @input=${(event: Event) => this.type(position, (event.target as HTMLInputElement).value)}
        ></app-text-field>`,
      )}
    </div>`
  }

  private type(position: number, typed: string) {
    // A new array, since Lit notices a change by identity. With three fields, typing "b" into the
    // second gives "", "b", "".
    this.texts = this.fields.map((_, index) =>
      index === position ? typed : (this.texts[index] ?? ''),
    )
  }

  protected override footer() {
    return html`<app-button
      icon="save"
      .state=${this.isSaving ? 'busy' : 'idle'}
      @click=${this.submit}
      >${text('save')}</app-button
    >`
  }

  private async submit() {
    const { fields, texts } = this
    // Finds the first required field that is empty; spaces alone count as empty.
    const missing = fields.find((field, index) => field.missing && !texts[index]?.trim())
    if (missing?.missing) return toast(missing.missing)
    // Another tap during a save must not save twice.
    if (this.isSaving) return
    this.isSaving = true
    // The texts go out as typed, without trimming.
    const isSaved = await this.save(...texts)
    this.isSaving = false
    // The form stays open with its texts, so that the learner can try again.
    if (!isSaved) return
    if (!this.repeats) return this.hide()
    this.texts = []
    this.renderRoot.querySelector('app-text-field')?.focus()
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-text-form': TextForm
  }
}
