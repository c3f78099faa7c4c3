import { html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import '../controls/button'
import type { TextField } from '../controls/text-field'
import { leadToMistake } from '../controls/text-field'
import type { IconName } from '../signs/icons'
import { Dialog } from './dialog'

export interface Field {
  /** Without a label, the field isn't shown. It is kept with the typed texts and belongs to them, such as their id. */
  label?: string
  rows?: number
  type?: TextField['type']
  /** The initial text. */
  value?: string
  /** Whether each opening starts with the initial text again, whatever was typed before. */
  startsAnew?: boolean
  /** The error message if the field is empty; without it the field is optional. */
  missing?: string
  /** Returns an error message if the text is invalid. */
  check?: (typed: string) => string | undefined
}

/** A dialog with some text fields. It closes when `save` returns true. */
@customElement('app-text-form')
export class TextForm extends Dialog {
  @property({ attribute: false }) fields: readonly Field[] = []
  @property({ attribute: false }) save!: (...texts: string[]) => Promise<boolean>
  @property({ attribute: false }) action: { icon: IconName; label: string } = {
    icon: 'save',
    label: text('save'),
  }

  /** The typed texts. Fields that the learner hasn't touched have none, and show their initial text. */
  @property({ attribute: false }) draft: readonly (string | null | undefined)[] = []
  /** Called with each change. */
  keep?: (draft?: unknown) => void

  @state() private isSaving = false
  /** The first field with an error. */
  @state() private wrong?: Field

  protected override look = 'page' as const

  private get texts() {
    return this.fields.map(({ value = '' }, position) => this.draft[position] ?? value)
  }

  protected override content() {
    const { texts } = this
    return html`<div style="display: grid; gap: var(--space-4)">
      ${this.fields.map((field, position) =>
        field.label === undefined
          ? nothing
          : html`<app-text-field
          ?autofocus=${position === 0}
          label=${field.label}
          type=${field.type ?? 'text'}
          .rows=${field.rows}
          .value=${texts[position]!}
          .error=${field === this.wrong ? problemOf(field, texts[position]) : ''}
          ?disabled=${this.isSaving}
          @input=${(event: Event) => this.type(position, (event.target as HTMLInputElement).value)}
          @enter=${this.submit}
        ></app-text-field>`,
      )}
    </div>`
  }

  private type(position: number, typed: string) {
    this.draft = this.fields.map(({ label, value }, index) =>
      index === position ? typed : (this.draft[index] ?? (label === undefined ? value : undefined)),
    )
    this.keep?.(this.draft)
    if (this.fields[position] === this.wrong) this.wrong = undefined
  }

  protected override footer() {
    return html`<app-button
      icon=${this.action.icon}
      .state=${this.isSaving ? 'busy' : 'idle'}
      @click=${this.submit}
      >${this.action.label}</app-button
    >`
  }

  private submit() {
    const { fields, texts } = this
    this.wrong = fields.find((field, index) => problemOf(field, texts[index]))
    if (this.wrong) return leadToMistake(this)
    return this.saveAndClose(texts)
  }

  private async saveAndClose(texts: readonly string[]) {
    if (this.isSaving) return
    this.isSaving = true
    const isSaved = await this.save(...texts)
    this.isSaving = false
    if (isSaved) this.hide()
  }
}

function problemOf({ missing = '', check }: Field, typed = '') {
  return typed.trim() ? (check?.(typed.trim()) ?? '') : missing
}

declare global {
  interface HTMLElementTagNameMap {
    'app-text-form': TextForm
  }
}
