/*
 * Shows the bell button with the number of unread notices, which is kept in core/unread and not in
 * the element. A change of the count requests a new rendering, which reads it again; a click opens
 * the notices and sets it to 0.
 */
import { css, html, LitElement } from 'lit'
import { customElement } from 'lit/decorators.js'
import { text } from '../../shared/texts'
import { panels } from '../core/panels'
import { onUnreadCount, setUnreadCount, unreadCount } from '../core/unread'
import { whileConnected } from '../widgets/while-connected'
import '../widgets/controls/icon-button'

/** Opens the notices, and shows how many are new. */
@customElement('app-bell')
export class Bell extends LitElement {
  constructor() {
    super()
    // The count is no reactive property, so Lit wouldn't notice a change by itself.
    whileConnected(this, signal => onUnreadCount(() => this.requestUpdate(), signal))
  }

  protected override render() {
    return html`<app-icon-button
      icon="bell"
      label=${text('notifications')}
      .count=${unreadCount()}
      @click=${this.open}
    ></app-icon-button>`
  }

  private open() {
    panels.notices()
    setUnreadCount(0)
  }

  static override styles = css`
    :host {
      display: flex;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-bell': Bell
  }
}
