/*
 * Draws one entry of a talk with its author, content and a line of buttons, and nests the same
 * element for the replies that come with it. The entry is never changed here: each tap is told to
 * the outside with the entry, and the owner has to act on it. render() picks one of three forms
 * for the line: plain numbers, the progress of sending, or the buttons. Apart from that, a reply
 * by someone else is watched while the element is connected, so that its notice can be marked as
 * seen.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { isAdmin } from '../../../shared/people/users'
import { TalkType } from '../../../shared/records/codes'
import { amount, counted, labelled, text } from '../../../shared/texts'
import { currentUser, userId } from '../../core/session'
import { seeReply } from '../../data/people/notices'
import type { TalkEntry } from '../../data/people/talk'
import { ago } from '../../widgets/ago'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/signs/icons'
import '../../widgets/people/portrait'
import { tell } from '../../widgets/tell'
import { whileConnected } from '../../widgets/while-connected'
import './content'

/** The author's name as shown to the learner. */
const authorOf = ({ userId: id, userName }: TalkEntry) =>
  id === userId() ? text('me') : userName || text('anonymous')

/** A comment, reply or post with its buttons. */
@customElement('app-comment')
export class Comment extends LitElement {
  /**
   * Each carries the whole entry, so one listener can serve a list of comments. `like` is told
   * both for liking and for taking it back; `likeIds` of the entry shows which is meant.
   */
  declare readonly tells: {
    author: TalkEntry
    like: TalkEntry
    'open-replies': TalkEntry
    'send-again': TalkEntry
    'delete-entry': TalkEntry
  }

  /**
   * Must be set before the element is connected, since both the watcher and render() read it
   * without a check.
   */
  @property({ attribute: false }) entry!: TalkEntry
  /** The label of the reply button; without it there is no button. */
  @property() answers?: string
  /** Set for replies, which are shown inside their comment. */
  @property({ type: Boolean, reflect: true }) small = false
  /** Highlights the comment that a notice is about. */
  @property({ type: Boolean, reflect: true }) sought = false
  /** Shows the numbers of likes and comments instead of the buttons. */
  @property({ type: Boolean }) still = false
  /** The number of comments on a post, if `still` is set. */
  @property({ type: Number }) comments?: number

  constructor() {
    super()
    whileConnected(this, signal => this.seeWhileInSight(signal))
  }

  /** A notice of a reply counts as seen once the reply was in sight. */
  private seeWhileInSight(signal: AbortSignal) {
    // Notices are about replies by others, so comments and the learner's own replies need no
    // watcher. Both values are read here once, and a later change of `small` doesn't start one.
    if (!this.small || this.entry.userId === userId()) return
    // Lasts for one stay in sight, unlike `signal`, which lasts as long as the element is
    // connected.
    let sight = new AbortController()
    const watcher = new IntersectionObserver(entries => {
      // Each report ends the former stay first. A reply that scrolls away thus aborts the signal
      // given to seeReply(), and one that comes back starts with a fresh one. The last entry
      // counts, because a report can hold several changes in order: after in and out, the reply is
      // out of sight.
      sight.abort()
      sight = new AbortController()
      if (entries.at(-1)?.isIntersecting) seeReply(this.entry.id!, sight.signal)
    })
    watcher.observe(this)
    // Disconnecting the watcher brings no last report, so the current stay has to be ended here as
    // well.
    signal.addEventListener('abort', () => {
      watcher.disconnect()
      sight.abort()
    })
  }

  /**
   * Picture and name tell the same, so the picture is kept from the keyboard and screen readers,
   * which would otherwise meet the author twice. `still` goes before `entry.state`, and any state
   * replaces the buttons, so an entry can't be liked or answered until it has none. Nested replies
   * get no `answers` and therefore no reply button.
   */
  protected override render() {
    const { entry, still } = this
    const { replies, userId: author, userName } = entry
    const told = () => tell(this, 'author', entry)
    return html`<button class="author" tabindex="-1" aria-hidden="true" @click=${told}>
        <app-portrait user-id=${author} name=${userName}></app-portrait>
      </button>
      <div class="body">
        <div class="text">
          <button class="name" @click=${told}>${authorOf(entry)}</button>
          <app-entry-content .entry=${entry}></app-entry-content>
        </div>
        <div class="line">
          ${still ? this.numbers() : entry.state ? this.progress() : this.actions()}
        </div>
        ${replies.map(reply => html`<app-comment small .entry=${reply}></app-comment>`)}
        ${this.more()}
      </div>`
  }

  /** A button to open all replies, if there are more than those shown here. */
  private more() {
    const { childIds, replies } = this.entry
    // With 5 ids and 2 replies shown, the button offers the other 3. New replies can be shown
    // before their ids are counted in, so the result may be negative, and then there is no button.
    // Without shown replies there is none either, as the reply button in actions() has the count.
    const count = childIds.length - replies.length
    if (this.small || !replies.length || count <= 0) return nothing
    return html`<div class="line">
      <button @click=${() => tell(this, 'open-replies', this.entry)}>
        ${text('showReplies', count)}
      </button>
    </div>`
  }

  /**
   * An unset `comments` leaves the number out, while 0 is shown.
   */
  private numbers() {
    const { createdTime, likeIds } = this.entry
    return html`<time>${ago(createdTime ?? 0)}</time>
      <span>${counted(text('like'), likeIds.length)}</span>
      ${this.comments === undefined ? nothing : html`<span>${counted(text('comment'), this.comments)}</span>`}`
  }

  private progress() {
    const { entry } = this
    // Any other state counts as failed, and the entry can then be sent again or deleted. Here
    // replies can be deleted too, unlike in actions().
    if (entry.state === 'sending') {
      return html`<span role="status">${text('sending')}</span>`
    }
    return html`<span class="failed" role="alert"
        ><app-icon name="warning"></app-icon>${text('notSent')}</span
      >
      <button @click=${() => tell(this, 'send-again', entry)}>${text('tryAgain')}</button>
      ${this.deletion()}`
  }

  private actions() {
    const { answers, entry } = this
    const { childIds, createdTime, likeIds } = entry
    // Keeps the number of replies in one place. A comment with 5 replies and none shown has the 5
    // on its reply button; with 2 shown, the button has its plain label and more() offers the
    // other 3. Posts have the number on the button in either case.
    const hasCount = entry.type === TalkType.post || !entry.replies.length
    const isLiked = likeIds.includes(userId())
    // Decides just whether the button appears; replies don't get it even then.
    const mayDelete = entry.userId === userId() || isAdmin(currentUser())
    return html`<time>${ago(createdTime ?? 0)}</time>
      <button aria-pressed=${isLiked} @click=${() => tell(this, 'like', entry)}>
        ${text(isLiked ? 'unlike' : 'like')}
      </button>
      ${
        likeIds.length
          ? html`<span class="likes" role="img" aria-label=${labelled(text('like'), likeIds.length)}
              ><app-icon name="like" filled></app-icon>${amount(likeIds.length)}</span
            >`
          : nothing
      }
      ${
        answers
          ? html`<button @click=${() => tell(this, 'open-replies', entry)}>
              ${childIds.length && hasCount ? counted(answers, childIds.length) : answers}
            </button>`
          : nothing
      }
      ${mayDelete && !this.small ? this.deletion() : nothing}`
  }

  private deletion() {
    return html`<button @click=${() => tell(this, 'delete-entry', this.entry)}>
      ${text('delete')}
    </button>`
  }

  /**
   * The rules for `small` and `sought` need the attributes, which is why both properties are
   * reflected. The one for an enlarged picture depends on the order of the markup: the author's
   * button directly before the body, and the content directly inside the text. The enlarged touch
   * targets are placed against the picture and the name, which must stay `position: relative`.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: flex;
        align-items: flex-start;
        gap: var(--space-2);
      }
      app-portrait {
        font-size: 0.875rem;
      }
      :host([small]) app-portrait {
        font-size: 0.65rem;
      }
      .author {
        position: relative;
        flex: none;
        padding-top: 2px;
      }
      /* An enlarged picture takes the whole width. */
      .author:has(+ .body > .text > [large]) {
        display: none;
      }
      .body {
        flex: 1;
        min-width: 0;
      }
      .text {
        width: fit-content;
        max-width: 100%;
        padding: var(--space-2) var(--space-3);
        border-radius: 4px var(--radius-m) var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      :host([sought]) .text {
        outline: 2px solid var(--color-action);
      }
      :host([small]) .text {
        background: var(--color-sunken);
        box-shadow: none;
        font-size: var(--text-s);
      }
      .name {
        position: relative;
        color: var(--color-action);
        font-size: var(--text-s);
        font-weight: var(--weight-bold);
        overflow-wrap: anywhere;
      }
      :host([small]) .name {
        color: var(--color-action-pressed);
      }
      /* The touch targets are larger than the picture and the name. */
      .author::after,
      .name::after {
        content: '';
        position: absolute;
        top: 50%;
        left: 50%;
        width: max(100%, var(--touch));
        height: max(100%, var(--touch));
        transform: translate(-50%, -50%);
      }
      app-entry-content {
        display: block;
      }
      .line {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        min-height: var(--touch);
        margin-left: var(--space-1);
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      .line button {
        min-width: var(--touch);
        min-height: var(--touch);
        padding: 0 var(--space-2);
        line-height: var(--line-tight);
        color: var(--color-action);
        font-weight: var(--weight-medium);
      }
      /* With large text on a small phone, replies need the room. */
      @container (max-width: 12rem) {
        :host([small]) .author {
          display: none;
        }
      }
      /* With the padding of the buttons, so that those in a second line start at the same edge. */
      time,
      .line span {
        padding: 0 var(--space-2);
      }
      .likes,
      .failed {
        display: inline-flex;
        align-items: center;
        gap: var(--space-1);
      }
      .likes app-icon {
        width: 1.2em;
        height: 1.2em;
        color: var(--color-wrong);
      }
      .failed {
        color: var(--color-wrong-text);
      }
      [aria-pressed='true'] {
        font-weight: var(--weight-bold);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-comment': Comment
  }
}
