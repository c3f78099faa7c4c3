/*
 * Provides what a list shows when it has no rows: an icon above a text and a slot, and a variant
 * for failures that fills these with a reason and a button. If the session is refused, that button
 * opens the login panel. Otherwise it fires `retry`, and the surrounding element has to load
 * again.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { isLoggedIn, session, sessionEnding } from '../../core/session'
import '../controls/button'
import '../signs/icons'
import type { IconName } from '../signs/icons'
import { tell } from '../tell'

/** Shown instead of an empty list. A button can be slotted in. */
@customElement('app-empty')
export class Empty extends LitElement {
  @property() icon: IconName = 'inbox'
  /**
   * The default is looked up once, when the element is made.
   */
  @property() text = text('noData')

  protected override render() {
    return html`<app-icon name=${this.icon}></app-icon>
      <p>${this.text}</p>
      <slot></slot>`
  }

  static override styles = css`
    :host {
      display: grid;
      justify-items: center;
      gap: var(--space-4);
      max-width: 24rem;
      margin: 0 auto;
      padding: var(--space-7) var(--space-5);
      color: var(--color-text-soft);
      text-align: center;
    }
    /* With large text on a small phone. */
    @container (max-width: 14rem) {
      :host {
        padding-inline: 0;
      }
    }
    app-icon {
      width: 36px;
      height: 36px;
      padding: 18px;
      border-radius: 50%;
      background: var(--color-theme-soft);
      color: var(--color-action);
    }
    p {
      margin: 0;
      text-wrap: balance;
      overflow-wrap: anywhere;
    }
  `
}

/** Shown if loading has failed. */
@customElement('app-failed')
export class Failed extends LitElement {
  declare readonly tells: { retry: undefined }

  @property() text = text('errorOccurred')
  /** Without a network, that is the likely reason. */
  @property({ type: Boolean }) offline = !navigator.onLine

  /**
   * A refused session comes first, then a missing network, then `text`. With `offline` set, a
   * given `text` is therefore not shown. `offline` is determined when the element is made and
   * doesn't follow the network later.
   */
  protected override render() {
    // `session()` is called only after `isLoggedIn()` has confirmed that there is one. A lost
    // session leads to registering, another refused one to logging in.
    if (isLoggedIn() && session().isRefused) {
      return html`<app-empty icon="user" text=${sessionEnding()} role="alert">
        <app-button @click=${() => panels.login({})}
          >${text(session().isLost ? 'register' : 'login')}</app-button
        >
      </app-empty>`
    }
    return html`<app-empty
      icon=${this.offline ? 'offline' : 'warning'}
      .text=${this.offline ? text('offlineMode') : this.text}
      role="alert"
    >
      <app-button look="secondary" icon="refresh" @click=${() => tell(this, 'retry')}
        >${text('tryAgain')}</app-button
      >
    </app-empty>`
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-empty': Empty
    'app-failed': Failed
  }
}
