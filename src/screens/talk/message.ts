/*
 * Draws one chat message from its entry and the entry above it. `render` compares the two to
 * decide whether a day heading is due and whether the author is shown again, then sets the content
 * beside the time or the sending state. The element keeps no state of its own: taps on the
 * portrait and on the buttons of a failed message go up through `tell`, and whoever shows the list
 * acts on them.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { Day, formatClock } from '../../../shared/basics/day'
import { text } from '../../../shared/texts'
import { userId } from '../../core/session'
import { formatDayAndMonth } from '../../core/time-ago'
import type { TalkEntry } from '../../data/people/talk'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/signs/icons'
import '../../widgets/people/portrait'
import { tell } from '../../widgets/tell'
import './content'

/** A message in a conversation. */
@customElement('app-message')
export class ChatMessage extends LitElement {
  /**
   * Only types the events that `tell` may send. `declare` creates no field at run time.
   */
  declare readonly tells: { author: TalkEntry; 'send-again': TalkEntry; 'delete-entry': TalkEntry }

  @property({ attribute: false }) entry!: TalkEntry
  /**
   * Missing for the first message, which therefore gets a day heading.
   */
  @property({ attribute: false }) above?: TalkEntry

  protected override render() {
    const { above, entry } = this
    // An entry without a time counts as time 0, here as well as for `above`, so two such entries
    // fall on the same day.
    const time = entry.createdTime ?? 0
    const isNewDay = !above || !Day.isSame(above.createdTime ?? 0, time)
    const isOwn = entry.userId === userId()
    // Messages by one author on either side of a day heading aren't grouped: `isNewDay` makes this
    // false, so the portrait is shown again and `first` adds its margin.
    const goesOn = !isNewDay && above?.userId === entry.userId
    return html`${isNewDay ? html`<p class="day">${formatDayAndMonth(time)}</p>` : nothing}
      <div class="row ${isOwn ? 'own' : ''} ${goesOn ? '' : 'first'}">
        ${isOwn ? this.own(goesOn) : this.author(goesOn)}
        <div class="text"><app-entry-content .entry=${entry}></app-entry-content><small>${this.standing(isOwn)}</small></div>
      </div>
      ${entry.state === 'failed' ? this.failure() : nothing}`
  }

  /** The side and the colour show whose they are. */
  private own(goesOn: boolean) {
    // Like the portrait of others, the label comes only with the first of several messages in a
    // row.
    return goesOn ? nothing : html`<span class="said">${text('me')}</span>`
  }

  /** Shows the author once for several messages in a row. */
  private author(goesOn: boolean) {
    const { entry } = this
    // The empty span keeps the width of the portrait through `.author`. Without it, the later
    // messages of a group would move to the left of the first.
    if (goesOn) return html`<span class="author"></span>`
    return html`<button
      class="author"
      aria-label=${entry.userName}
      @click=${() => tell(this, 'author', entry)}
    >
      <app-portrait user-id=${entry.userId} name=${entry.userName}></app-portrait>
    </button>`
  }

  /**
   * While the entry is being sent, a word stands in place of the time. A failed one shows its time
   * but no check mark, since the mark needs an own entry without any `state`.
   */
  private standing(isOwn: boolean) {
    const { createdTime, state } = this.entry
    if (state === 'sending') return html`<span role="status">${text('sending')}</span>`
    return html`${formatClock(createdTime ?? 0)}${isOwn && !state ? html`<app-icon name="check"></app-icon>` : nothing}`
  }

  /**
   * The alert role has screen readers announce the failure when it appears. Both buttons hand up
   * the whole entry, so the receiver knows which one to send or remove.
   */
  private failure() {
    const { entry } = this
    return html`<div class="failure" role="alert">
      <app-icon name="warning"></app-icon>${text('notSent')}
      <button @click=${() => tell(this, 'send-again', entry)}>${text('tryAgain')}</button>
      <button @click=${() => tell(this, 'delete-entry', entry)}>${text('delete')}</button>
    </div>`
  }

  static override styles = [
    controls,
    css`
      :host {
        display: block;
      }
      .day {
        margin: var(--space-4) 0 0;
        color: var(--color-text-soft);
        font-size: var(--text-s);
        text-align: center;
      }
      .row {
        position: relative;
        display: flex;
        align-items: flex-start;
        gap: var(--space-2);
        padding-right: 15%;
      }
      .first {
        margin-top: var(--space-3);
      }
      .own {
        justify-content: flex-end;
        padding: 0 0 0 15%;
      }
      .author {
        flex: none;
        width: var(--avatar-size);
      }
      /* An enlarged picture takes the whole width. */
      .row:has([large]) {
        padding-inline: 0;
      }
      .row:has([large]) .author {
        display: none;
      }
      .text {
        min-width: 0;
        padding: var(--space-2) var(--space-3);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      .own .text {
        background: var(--color-action);
        color: #fff;
      }
      /* With large text on a small phone. */
      @container (max-width: 14rem) {
        .row {
          padding-inline: 0;
        }
      }
      small {
        display: inline-flex;
        align-items: center;
        gap: 2px;
        float: right;
        margin: 0.5em 0 -0.1em var(--space-3);
        font-size: var(--text-xs);
        font-variant-numeric: tabular-nums;
      }
      .failure {
        display: flex;
        align-items: center;
        justify-content: flex-end;
        gap: var(--space-1);
        color: var(--color-wrong-text);
        font-size: var(--text-s);
      }
      .failure button {
        min-width: var(--touch);
        height: var(--touch);
        padding: 0 var(--space-2);
        color: var(--color-action);
        font-weight: var(--weight-medium);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-message': ChatMessage
  }
}
