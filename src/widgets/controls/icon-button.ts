/*
 * Draws a round native button with an icon, optionally with a caption and a badge. It keeps no
 * state of its own: the owner sets the properties, and a toggle button changes its look only when
 * the owner changes `pressed`. There is no click handler either, since the native click crosses
 * the shadow root and can be heard on the host.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { labelled } from '../../../shared/texts'
import '../signs/badge'
import type { IconName } from '../signs/icons'
import { controls } from './controls'
import '../signs/icons'

/** A button with an icon. `label` is its accessible name. */
@customElement('app-icon-button')
export class IconButton extends LitElement {
  @property() icon?: IconName
  @property() label = ''
  /** What the button belongs to, for screen readers, where several have the same label. */
  @property() about = ''
  /** Also shows the label below the icon. */
  @property({ type: Boolean, reflect: true }) caption = false
  @property({ type: Boolean }) disabled = false
  /** Set for toggle buttons. */
  @property({ type: Boolean }) pressed?: boolean
  /**
   * Numbers above 0 also become part of the accessible name; 0 leaves the label as it is.
   */
  @property({ type: Number }) count = 0
  /**
   * Passed on to the badge, and moves it a little lower and further right. The accessible name
   * doesn't mention it.
   */
  @property({ type: Boolean }) dot = false

  /**
   * While `pressed` is undefined, `nothing` leaves out `aria-pressed`, so that screen readers
   * announce a plain button; false would make it a toggle that is off. The tooltip keeps the bare
   * label, without count or `about`.
   */
  protected override render() {
    const name = this.count > 0 ? labelled(this.label, this.count) : this.label
    return html`<button
      aria-label=${this.about ? `${name}, ${this.about}` : name}
      title=${this.label}
      aria-pressed=${this.pressed ?? nothing}
      ?disabled=${this.disabled}
    >
      <app-icon name=${this.icon ?? nothing} ?filled=${this.pressed}></app-icon>
      ${this.caption ? html`<span>${this.label}</span>` : nothing}
      <app-badge class=${this.dot ? 'dot' : ''} .count=${this.count} .dot=${this.dot}></app-badge>
    </button>`
  }

  static override shadowRootOptions = { ...LitElement.shadowRootOptions, delegatesFocus: true }

  /**
   * The percentage in the badge's `translate` is its own width. If `--touch` were 48px, a badge
   * 20px wide would stay put, as 24 - 20 is above 0, and one 30px wide would move 6px to the left.
   * With `caption` the host grows to share its row, and the button's height follows its content.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: inline-flex;
        flex: none;
      }
      button {
        position: relative;
        display: grid;
        place-items: center;
        width: var(--touch);
        height: var(--touch);
        border-radius: 50%;
        transition: background var(--fast);
      }
      button:active:not(:disabled) {
        background: rgb(128 128 128 / 20%);
        /* Unknown to some browsers in which the app works. */
        background: color-mix(in srgb, currentcolor 14%, transparent);
      }
      button:disabled {
        opacity: 0.4;
      }
      :host([caption]) {
        flex: 1;
        min-width: 0;
      }
      :host([caption]) button {
        align-content: center;
        width: 100%;
        height: auto;
        min-height: 52px;
        padding: var(--space-1);
        border-radius: var(--radius-m);
      }
      span {
        max-width: 100%;
        font-size: min(var(--text-xs), 5vw);
        font-weight: var(--weight-medium);
        line-height: var(--line-tight);
        text-align: center;
        overflow-wrap: anywhere;
      }
      app-icon {
        max-width: 32px;
        max-height: 32px;
      }
      app-badge {
        position: absolute;
        top: 0;
        left: 58%;
        font-size: min(0.65rem, 12px);
        /* A long number extends to the left, so that it doesn't cover the next button. */
        translate: min(0px, var(--touch) / 2 - 100%);
      }
      .dot {
        top: 8px;
        left: 60%;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-icon-button': IconButton
  }
}
