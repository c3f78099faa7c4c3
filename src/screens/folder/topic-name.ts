/*
 * Renders a dialog with one text field and two language selects, and hands the result to `hide`
 * when the learner saves. Typing and choosing write straight into the dialog's own properties,
 * from which both the content and the footer are rendered again. Saving trims the name first, and
 * a blank one keeps the dialog open with an error.
 */
import { css, html } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { CardLanguages } from '../../../shared/learning/own-cards'
import { text } from '../../../shared/texts'
import { languagesForDevice } from '../../data/content/languages'
import '../../widgets/controls/button'
import '../../widgets/controls/select'
import type { Select } from '../../widgets/controls/select'
import { leadToMistake } from '../../widgets/controls/text-field'
import { Dialog } from '../../widgets/dialogs/dialog'

export interface NamedTopic {
  readonly name: string
  readonly languages: CardLanguages
}

/** Asks for the name of a topic and the languages of its cards. */
@customElement('app-topic-name')
export class TopicName extends Dialog<NamedTopic> {
  override heading = text('newTopicTitle')
  /**
   * Holds the text as typed, spaces included; trimming happens only where the name is checked or
   * saved.
   */
  @property() name = ''
  /**
   * Has to be set before the first render, because `language` reads a side of it without a check.
   */
  @property({ attribute: false }) languages!: CardLanguages
  /**
   * Stays false until a blank name is submitted, so a newly opened dialog shows no error. After
   * that, the error comes and goes as the learner types.
   */
  @state() private isChecked = false

  protected override content() {
    return html`<app-text-field
        autofocus
        label=${text('topicName')}
        .value=${this.name}
        .error=${this.isChecked && !this.name.trim() ? text('noTopicTitle') : ''}
        @input=${(event: Event) => {
          this.name = (event.target as HTMLInputElement).value
        }}
        @enter=${this.save}
      ></app-text-field>
      <div class="languages" role="group" aria-label=${text('cardLanguages')}>
        <p>${text('cardLanguages')}</p>
        ${this.language('frontLanguage', text('question'))}
        ${this.language('backLanguage', text('answer'))}
      </div>`
  }

  /**
   * Each choice replaces the whole object instead of changing it, so that Lit notices a new
   * reference and the object passed in by the opener stays as it was.
   */
  private language(side: keyof CardLanguages, label: string) {
    const options = languagesForDevice().map(
      ({ languageId, languageName }) => [languageId, languageName] as const,
    )
    return html`<app-select
      .options=${options}
      .value=${this.languages[side]}
      @change=${({ target }: Event) => {
        this.languages = { ...this.languages, [side]: (target as Select).value! }
      }}
      >${label}</app-select
    >`
  }

  /**
   * The arrow function around `hide` keeps the click event from being passed on as the dialog's
   * result.
   */
  protected override footer() {
    return html`<app-button look="secondary" @click=${() => this.hide()}>${text('cancel')}</app-button>
      <app-button ?disabled=${!this.name.trim()} @click=${this.save}>${text('save')}</app-button>`
  }

  /**
   * The save button is disabled for a blank name, but the Enter key still leads here. A name of
   * two spaces trims to an empty string, so the error is switched on and nothing is handed over.
   */
  private save() {
    const { languages } = this
    const name = this.name.trim()
    if (name) return this.hide({ name, languages })
    this.isChecked = true
    return leadToMistake(this)
  }

  static override styles = [
    Dialog.styles,
    css`
      .languages {
        display: grid;
        gap: var(--space-2);
        margin-top: var(--space-4);
      }
      .languages p {
        margin: 0;
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-topic-name': TopicName
  }
}
