import { html, LitElement } from 'lit'
import { customElement } from 'lit/decorators.js'
import { panels } from '../core/panels'
import { currentPlace } from '../core/places'
import { onUnreadCount, setUnreadCount, unreadCount } from '../core/unread'
import { text } from '../texts'
import '../widgets/icon-button'

/** Opens the notices, and says how many are new. */
@customElement('app-bell')
export class Bell extends LitElement {
  private owner?: AbortController

  override connectedCallback() {
    super.connectedCallback()
    this.owner = new AbortController()
    onUnreadCount(() => this.requestUpdate(), this.owner.signal)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.owner?.abort()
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
    const place = currentPlace()
    if (place) panels.notifications(place)
    setUnreadCount(0)
  }
}
