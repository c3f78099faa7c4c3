/*
 * Draws a native button whose look follows `state`, which the owner sets from outside. Each change
 * of state passes through `willUpdate`, which keeps a set of busy buttons, common to the whole
 * page, and starts the timer that leads from "done" or "failed" back to "idle". Clicks reach the
 * owner as ordinary click events, except while busy, when they are stopped inside. Leaving the
 * page clears both the timer and the entry in the set.
 */
import { css, html, LitElement, type PropertyValues } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls } from './controls'
import '../signs/icons'
import type { IconName } from '../signs/icons'

export type ButtonState = 'idle' | 'busy' | 'done' | 'failed'

/**
 * Milliseconds for which the mark of each passing state shows before the button is idle again.
 */
const marksFor = { done: 2000, failed: 1500 }

/**
 * A button with text. It can't be tapped while its state is busy; the states "done" and "failed" end
 * by themselves.
 */
@customElement('app-button')
export class Button extends LitElement {
  @property({ reflect: true }) look: 'primary' | 'secondary' | 'plain' | 'danger' = 'primary'
  @property({ reflect: true }) state: ButtonState = 'idle'
  @property() icon?: IconName
  @property({ type: Boolean }) disabled = false

  private timer?: ReturnType<typeof setTimeout>

  /**
   * Filled during updates, so it follows a newly assigned `state` only once Lit has updated the
   * button, not at the moment of assignment.
   */
  private static readonly busy = new Set<Button>()

  /** Whether a button shows that the page is waiting. */
  static get isAnyBusy() {
    return Button.busy.size > 0
  }

  protected override willUpdate(changed: PropertyValues<this>) {
    if (!changed.has('state')) return
    // A timer from an earlier state would otherwise cut the new one short: "failed" set 1.9
    // seconds after "done" would turn idle after 0.1 seconds.
    clearTimeout(this.timer)
    if (this.state === 'busy') Button.busy.add(this)
    else Button.busy.delete(this)
    if (this.state === 'done' || this.state === 'failed') {
      // Assigning the state asks for another update, so the marks vanish without further work.
      this.timer = setTimeout(() => {
        this.state = 'idle'
      }, marksFor[this.state])
    }
  }

  protected override render() {
    const busy = this.state === 'busy'
    return html`<button ?disabled=${this.disabled} aria-busy=${busy} @click=${this.tap}>
      ${this.icon && html`<app-icon name=${this.icon}></app-icon>`}
      <slot></slot>
      ${busy ? html`<span class="mark spinner"></span>` : ''}
      ${this.state === 'done' ? html`<app-icon class="mark" name="check"></app-icon>` : ''}
      ${this.state === 'failed' ? html`<app-icon class="mark" name="close"></app-icon>` : ''}
    </button>`
  }

  /**
   * While busy the inner button isn't disabled, so it can keep the focus. Its click is stopped
   * here, within the shadow root, before it reaches listeners on the host.
   */
  private tap(event: Event) {
    if (this.state === 'busy') event.stopPropagation()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    clearTimeout(this.timer)
    Button.busy.delete(this)
    // The timer that would have ended "done" or "failed" has just been cleared, so the mark would
    // stay for good if the button were put back. A busy state is left to whoever set it.
    if (this.state !== 'busy') this.state = 'idle'
  }

  /**
   * Calling `focus()` on the host puts the focus on the inner button.
   */
  static override shadowRootOptions = { ...LitElement.shadowRootOptions, delegatesFocus: true }

  /**
   * In any state but idle the icon and text are hidden by `visibility`, so they keep their room
   * and the button its size, while the mark lies over them with `position: absolute`. A mark
   * without that class would be hidden too.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: inline-block;
        max-width: 100%;
        vertical-align: middle;
      }
      button {
        position: relative;
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        width: 100%;
        height: 100%;
        min-height: var(--touch);
        padding: var(--space-2) var(--space-4);
        border: 1px solid transparent;
        border-radius: var(--radius-m);
        font-weight: var(--weight-bold);
        line-height: var(--line-tight);
        text-align: center;
        overflow-wrap: break-word;
        transition: background var(--fast), transform var(--fast);
      }
      button:active:not(:disabled) {
        transform: scale(0.98);
      }
      :host([look='primary']) button {
        background: var(--color-action);
        color: #fff;
      }
      :host([look='danger']) button {
        background: var(--color-wrong-text);
        color: #fff;
      }
      :host([look='secondary']) button {
        border-color: var(--color-line);
        background: var(--color-surface);
        color: var(--color-action);
      }
      :host([look='plain']) button {
        color: var(--color-action);
      }
      :host([look='primary']) button:active {
        background: var(--color-action-pressed);
      }
      :host([look='secondary']) button:active,
      :host([look='plain']) button:active {
        background: var(--color-theme-soft);
      }
      :host button:disabled {
        border-color: transparent;
        background: var(--color-sunken);
        color: var(--color-text-soft);
      }
      :host(:not([state='idle'])) button > :not(.mark) {
        visibility: hidden;
      }
      /* With large text on a phone, the text needs the room. */
      app-icon {
        width: min(1.5em, 9vw);
        height: min(1.5em, 9vw);
      }
      .mark {
        position: absolute;
      }
      .spinner {
        width: 1.25em;
        height: 1.25em;
        border: 2.5px solid;
        border-right-color: transparent;
        border-radius: 50%;
        animation: turn 0.8s linear infinite;
      }
      @keyframes turn {
        to {
          transform: rotate(1turn);
        }
      }
    `,
  ]
}

/**
 * Gives `querySelector('app-button')` and `createElement` the type of this class.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-button': Button
  }
}
