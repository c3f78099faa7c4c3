/*
 * Lists the notices in a full-page dialog and records which ones the learner has seen or opened.
 * `show` calls `listen`, which takes the current list and runs `noteSeen` now and after each
 * change. `noteSeen` collects new ids in `fresh`, marks those notices as seen and asks for older
 * ones. The rows take their dot from `fresh` and not from the status, which has moved on by then.
 * A tap runs `open`, which closes the panel before following the notice.
 */
import { html, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import type { MessageInfo } from '../../../shared/records'
import { MessageStatus } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { on } from '../../core/events'
import { isLoggedIn } from '../../core/session'
import { attempt } from '../../core/ui'
import { markNotices, notices, seeOlderNotices } from '../../data/people/notices'
import '../../widgets/signs/badge'
import '../../widgets/controls/button'
import { ago } from '../../widgets/ago'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/layout/list-item'
import '../../widgets/layout/listing'
import '../../widgets/layout/message'
import '../../widgets/people/portrait'
import { needsAccount } from '../people/needs-account'
import { readNotice, type ShownNotice } from './notice'

/** What others did that concerns the learner. A tap opens what the notice is about. */
@customElement('app-notices')
export class NoticesPanel extends Dialog {
  /**
   * Taken anew in `listen`, so that the panel follows the list after a login event.
   */
  @state() private notices = notices()

  override heading = text('notifications')
  protected override look = 'page' as const

  /** New notices stay marked as new while the list is open. */
  private readonly fresh = new Set<unknown>()

  /**
   * The dialog is opened first, then the listeners are bound to its signal. The result of the base
   * method is kept and returned unchanged.
   */
  override show() {
    const closed = super.show()
    this.listen()
    on('OnLoginEvent', () => this.listen(), this.signal)
    return closed
  }

  private listen() {
    this.notices = notices()
    this.notices.onChange(() => this.noteSeen(), this.signal)
    this.noteSeen()
    // Catching up is requested only for a list that already has items.
    if (this.notices.items.length) void this.notices.catchUp()
  }

  private noteSeen() {
    // Marking them changes the list, which calls this again.
    const unseen = this.notices.items.filter(
      ({ id, status }) => status === MessageStatus.unseen && !this.fresh.has(id),
    )
    // Must come before the marking: the nested call then finds these ids in `fresh`, has nothing
    // left to mark, and the cycle ends.
    for (const { id } of unseen) this.fresh.add(id)
    if (unseen.length) void markNotices(unseen, MessageStatus.seen)
    void this.seeOlder()
  }

  private async seeOlder() {
    const ids = await seeOlderNotices()
    for (const id of ids) this.fresh.add(id)
    // Lit doesn't notice additions to a Set, so the dots of older notices need an explicit update.
    if (ids.length) this.requestUpdate()
  }

  protected override content() {
    return html`<app-listing card .listing=${this.notices} .row=${(notice: MessageInfo) => this.row(notice)}>
      ${isLoggedIn() ? html`<app-empty icon="bell" text=${text('noNotices')}></app-empty>` : needsAccount('bell')}
    </app-listing>`
  }

  /**
   * An unreadable notice stays in the list but draws nothing. A `sendTime` of 0 leaves the time
   * blank.
   */
  private readonly row = (notice: MessageInfo) => {
    const shown = readNotice(notice)
    if (!shown) return nothing
    const { id, senderId = '', sendTime, status } = notice
    const isOpened = status === MessageStatus.opened
    return html`<app-list-item
      style=${isOpened ? 'color: var(--color-text-soft)' : nothing}
      heading=${shown.text}
      text=${sendTime > 0 ? ago(sendTime) : ''}
      ?more=${shown.open !== undefined}
      @click=${() => this.open(notice, shown)}
    >
      <app-portrait slot="start" style=${isOpened ? 'opacity: 0.5' : nothing} user-id=${senderId} name=${shown.text}></app-portrait>
      ${this.fresh.has(id) ? html`<app-badge slot="end" dot></app-badge>` : nothing}
    </app-list-item>`
  }

  private async open(notice: MessageInfo, { open }: ShownNotice) {
    this.hide()
    // Not awaited, so the target opens without waiting for the mark to be stored. A notice that
    // leads nowhere is marked as well.
    void markNotices([notice], MessageStatus.opened)
    // The async wrapper turns an error thrown by `open` into a rejected promise, so `attempt`
    // receives both kinds of failure in the same way.
    await attempt(async () => open?.())
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-notices': NoticesPanel
  }
}
