/*
 * Joins a text field and a search button, which both lead to the same `find`. Typing copies the
 * field's text into `value`, and starting the search tells the owner the trimmed text.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { controls } from './controls'
import './icon-button'
import { tell } from '../tell'
import './text-field'
import type { TextField } from './text-field'

/** A search field. Fires `input` when `value` changes, and `find` when the learner starts the search. */
@customElement('app-search')
export class Search extends LitElement {
  declare readonly tells: { find: string }

  /**
   * Read once, when the element is created; the button's label is read again at each render.
   */
  @property() placeholder = text('search')

  /**
   * Not a reactive property: assigning it from outside neither redraws nor fills the text field.
   */
  value = ''

  protected override render() {
    return html`<search>
      <app-text-field
        type="search"
        placeholder=${this.placeholder}
        @input=${(event: Event) => {
          this.value = (event.target as TextField).value
        }}
        @enter=${this.find}
      ></app-text-field>
      <app-icon-button icon="search" label=${text('search')} @click=${this.find}></app-icon-button>
    </search>`
  }

  /**
   * An empty field is told as well, as an empty string, so the owner has to handle it. `value`
   * itself keeps its blanks.
   */
  private find() {
    tell(this, 'find', this.value.trim())
  }

  static override styles = [
    controls,
    css`
      :host {
        display: block;
      }
      search {
        display: flex;
        align-items: center;
        gap: var(--space-2);
      }
      app-text-field {
        flex: 1;
      }
      app-icon-button {
        color: var(--color-action);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-search': Search
  }
}
