/*
 * Shows the offered languages as radio rows and closes with the selected one as the result. Until
 * the learner taps a row, `firstChoice` supplies the selection; after that `chosen` holds it.
 * `content` and `footer` both work it out in the same way, so the marked row is the one that the
 * button returns.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { pictureAddress } from '../../core/picture-address'
import '../controls/button'
import { Dialog } from './dialog'
import '../signs/icons'
import { list } from '../layout/list'
import {
  firstChoice,
  type LanguageChoice,
  type LanguageQuestion,
  languageChoices,
} from './language-choices'

/** Lets the learner choose the native language, on a page or in a box. */
@customElement('app-language-picker')
export class LanguagePicker<L extends LanguageChoice = LanguageChoice> extends Dialog<L> {
  override heading = text('nativeLanguageLabel')
  @property({ attribute: false }) question: LanguageQuestion<L> = { languages: [] }

  /** An explanation, if the heading isn't enough. */
  @property() reason = text('selectNativeLanguageTitle')
  @property() action = text('startNow')
  override look: 'page' | 'box' = 'page'

  /**
   * Stays undefined until a row is tapped, and then takes precedence over the preselection.
   */
  @state() private chosen?: L

  protected override content() {
    const choices = languageChoices(this.question)
    const chosen = this.chosen ?? firstChoice(this.question)
    // Compared by name, since the row for other countries has the same id as English; by id, both
    // rows would be marked.
    const isListed = choices.some(language => language.languageName === chosen?.languageName)
    // The current language may be missing from the choices. With English as current and
    // `withoutEnglish` set, it is put in front so that the selection is visible; once another row
    // is tapped, it disappears from the list.
    const rows = isListed || !chosen ? choices : [chosen, ...choices]
    return html`${this.reason ? html`<p>${this.reason}</p>` : nothing}
      <div class="list" role="radiogroup" aria-label=${this.heading}>
        ${rows.map(
          language => html`<label>
            <input
              type="radio"
              name="language"
              .checked=${language.languageName === chosen?.languageName}
              @change=${() => {
                this.chosen = language
              }}
            />
            ${
              language.image
                ? html`<img src=${pictureAddress(language.image)} alt="" loading="lazy" />`
                : html`<app-icon name="country"></app-icon>`
            }
            <span>${language.languageName}</span>
            ${
              language.languageName === chosen?.languageName
                ? html`<app-icon name="check"></app-icon>`
                : nothing
            }
          </label>`,
        )}
      </div>`
  }

  protected override footer() {
    // For the row for other countries, the result has the id of English but `otherCountry` as its
    // name.
    const chosen = this.chosen ?? firstChoice(this.question)
    // Disabled while nothing is selected, so the button can't close the dialog with an undefined
    // result, which would look like a cancelled choice.
    return html`<app-button ?disabled=${!chosen} @click=${() => this.hide(chosen)}
      >${this.action}</app-button
    >`
  }

  /**
   * This replaces the inherited styles, so `Dialog.styles` has to be listed again; it comes first
   * so that later rules of equal specificity win.
   */
  static override styles = [
    Dialog.styles,
    list,
    css`
      p {
        margin: 0 0 var(--space-4);
        color: var(--color-text-soft);
      }
      label {
        position: relative;
        display: flex;
        align-items: center;
        gap: var(--space-3);
        width: 100%;
        min-height: 52px;
        padding: var(--space-2) var(--space-4);
        background: var(--color-surface);
        cursor: pointer;
      }
      /* The whole row is the touch target. */
      input {
        position: absolute;
        inset: 0;
        appearance: none;
        margin: 0;
        cursor: inherit;
      }
      input:focus-visible {
        outline-offset: -3px;
      }
      img,
      app-icon {
        width: 28px;
        height: 24px;
        color: var(--color-action);
        object-fit: contain;
      }
      span {
        flex: 1;
      }
      label:has(:checked) {
        background: var(--color-theme-soft);
        font-weight: var(--weight-bold);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-language-picker': LanguagePicker
  }
}
