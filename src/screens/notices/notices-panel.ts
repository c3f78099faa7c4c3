import { html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { MessageInfo } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { on } from '../../core/events'
import type { Place } from '../../core/places'
import { isLoggedIn } from '../../core/session'
import { attempt } from '../../core/ui'
import { inbox, markMessages } from '../../data/people/notices'
import '../../widgets/signs/badge'
import '../../widgets/controls/button'
import { ago } from '../../widgets/ago'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/layout/list-item'
import '../../widgets/layout/listing'
import '../../widgets/layout/message'
import '../../widgets/people/portrait'
import { needsAccount } from '../people/needs-account'
import { type Notice, readNotice } from './notice'

/** The learner's notifications. A tap opens what the notification is about. */
@customElement('app-notices')
export class NoticesPanel extends Dialog {
  /** The screen below the panel. Back leads there from screens that a notification opens. */
  @property({ attribute: false }) place: Place = { name: 'home' }
  @state() private inbox = inbox()

  override heading = text('notifications')
  protected override look = 'page' as const

  /** New notifications stay marked as new while the list is open. */
  private readonly fresh = new Set<unknown>()

  override show() {
    const closed = super.show()
    this.listen()
    on('OnLoginEvent', () => this.listen(), this.signal)
    return closed
  }

  private listen() {
    this.inbox = inbox()
    this.inbox.onChange(() => this.noteSeen(), this.signal)
    this.noteSeen()
    if (this.inbox.items.length) void this.inbox.catchUp()
  }

  private noteSeen() {
    // Marking them changes the list, which calls this again.
    const unseen = this.inbox.items.filter(({ id, status }) => status === 0 && !this.fresh.has(id))
    for (const { id } of unseen) this.fresh.add(id)
    if (unseen.length) void markMessages(unseen, 1)
  }

  protected override content() {
    return html`<app-listing card .listing=${this.inbox} .row=${this.row}>
      ${isLoggedIn() ? html`<app-empty icon="bell" text=${text('noNotices')}></app-empty>` : needsAccount('bell')}
    </app-listing>`
  }

  private readonly row = (message: MessageInfo) => {
    const notice = readNotice(message, this.place)
    if (!notice) return nothing
    const { id, senderId = '', sendTime, status } = message
    const isOpened = status === 2
    return html`<app-list-item
      style=${isOpened ? 'color: var(--color-text-soft)' : nothing}
      heading=${notice.text}
      text=${sendTime > 0 ? ago(sendTime) : ''}
      ?more=${notice.open !== undefined}
      @click=${() => this.open(message, notice)}
    >
      <app-portrait slot="start" style=${isOpened ? 'opacity: 0.5' : nothing} user-id=${senderId} name=${notice.text}></app-portrait>
      ${this.fresh.has(id) ? html`<app-badge slot="end" dot></app-badge>` : nothing}
    </app-list-item>`
  }

  private async open(message: MessageInfo, { open }: Notice) {
    this.hide()
    void markMessages([message], 2)
    await attempt(async () => open?.())
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-notices': NoticesPanel
  }
}
