/*
 * Renders a row whose main area is one large button, or a plain `div` if `still` is set. The
 * controls of the `end` slot are placed beside that button, not inside, since buttons must not be
 * nested. A click on the main area leaves the shadow root and reaches listeners on the host, while
 * clicks on the controls are stopped at their slot.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls, wholeRow } from '../controls/controls'
import { cutLines } from './cut-lines'
import '../signs/icons'
import type { IconName } from '../signs/icons'

/**
 * A row of a list, with an icon or picture (slot `start`), two texts, further content, and controls at
 * the end (slot `end`). Listen to `click`; clicks on these controls aren't included. `--text-lines` limits the text.
 */
@customElement('app-list-item')
export class ListItem extends LitElement {
  @property() heading = ''
  @property() text = ''
  /**
   * Fallback for the `start` slot, so a picture slotted there replaces it.
   */
  @property() icon?: IconName
  /** Shows an arrow, if a tap opens something. */
  @property({ type: Boolean }) more = false
  /**
   * Reflected for the background in `:host([current])`, and passed to the button as
   * `aria-current`, which is left out when this is false. A `still` row gets just the background.
   */
  @property({ type: Boolean, reflect: true }) current = false
  /** Set for rows that can't be tapped. */
  @property({ type: Boolean }) still = false

  /** Lets screen readers count and skip the rows of a list. */
  override connectedCallback() {
    super.connectedCallback()
    // The parent is known only once the row is connected. Inside `app-listing` the parent is a
    // part without this role, and `nameRows` sets the role there.
    if (this.parentElement?.matches('[role=list]')) this.setAttribute('role', 'listitem')
  }

  protected override render() {
    // Shared by both variants of the row below. An empty `text` renders no span, which would
    // otherwise add a gap to the grid.
    const content = html`<slot name="start"
        >${this.icon && html`<app-icon class="sign" name=${this.icon}></app-icon>`}</slot
      >
      <span class="texts">
        <span class="heading">${this.heading}</span>
        ${this.text ? html`<span class="cut text">${this.text}</span>` : nothing}
        <slot></slot>
      </span>`
    // A control in the `end` slot gets its click before the slot does, so its own listeners still
    // run when the event is stopped there.
    return html`${
      this.still
        ? html`<div class="row">${content}</div>`
        : html`<button class="row main" aria-current=${this.current || nothing}>${content}</button>`
    }
      <slot name="end" @click=${(event: Event) => event.stopPropagation()}></slot>
      ${this.more ? html`<app-icon class="next" name="next"></app-icon>` : nothing}`
  }

  /**
   * Makes `focus()` on the host go to the button inside; the host can't take the focus by itself.
   * The spread keeps Lit's other options, such as the open mode.
   */
  static override shadowRootOptions = { ...LitElement.shadowRootOptions, delegatesFocus: true }

  /**
   * `.row` starts from 8rem and the host wraps, so controls that don't fit beside it move to a
   * line below, at the right. With 16px per rem, the row asks for 128px, so a control of 100px
   * wraps if there are 200px of room.
   */
  static override styles = [
    controls,
    cutLines,
    wholeRow,
    css`
      :host {
        position: relative;
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        justify-content: flex-end;
        gap: 0 var(--space-2);
        min-height: var(--item-height, 60px);
        padding-right: var(--space-3);
        background: var(--color-surface);
      }
      .row {
        display: flex;
        flex: 1 1 8rem;
        flex-direction: var(--item-direction, row);
        align-items: center;
        justify-content: center;
        align-self: stretch;
        gap: var(--space-3);
        min-width: 0;
        padding: var(--space-3) 0 var(--space-3) var(--space-4);
      }
      slot[name='end'] {
        position: relative;
        z-index: 1;
        display: flex;
        align-items: center;
        min-height: var(--touch);
        /* A tap on a text or icon belongs to the row. */
        pointer-events: none;
      }
      slot[name='end']::slotted(:is(app-button, app-checkbox, app-icon-button, app-select, app-switch)) {
        pointer-events: auto;
      }
      :host([current]) {
        background: var(--color-theme-soft);
      }
      .texts {
        display: grid;
        flex: var(--item-texts, 1);
        justify-items: var(--item-align, stretch);
        gap: 2px;
        min-width: 0;
      }
      .heading::before {
        content: var(--item-number, none);
      }
      .heading {
        font-weight: var(--weight-medium);
        line-height: var(--line-tight);
        overflow-wrap: anywhere;
      }
      /* Texts in Arabic, for instance, keep their order without leaving the left edge. */
      .heading,
      .text {
        text-align: left;
        unicode-bidi: plaintext;
      }
      .text {
        --lines: var(--text-lines, none);
        color: var(--color-text-soft);
        font-size: var(--text-s);
        line-height: 1.4;
      }
      .sign {
        color: var(--color-action);
      }
      .next {
        width: 20px;
        height: 20px;
        color: var(--color-control);
      }
      /* With large text on a small phone, the texts need the room. */
      @container (max-width: 12rem) {
        .next {
          display: none;
        }
        .sign {
          width: 1em;
          height: 1em;
        }
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-list-item': ListItem
  }
}
