/*
 * Shows a talk as a list with a composer below, in four looks that share the same code. A new
 * `talk` makes `follow` bind everything to it: its updates, its draft, the login and the
 * visibility. The rows and the composer send events up to the handlers here, which call the talk
 * and wrap the work in `attempt`. Two abort controllers end what was begun: `life` for the current
 * talk while connected, `sight` for the time it is visible.
 */
import { css, html, LitElement, type PropertyValues } from 'lit'
import { customElement, property, query, state } from 'lit/decorators.js'
import { live } from 'lit/directives/live.js'
import { TalkType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { labelled, text } from '../../../shared/texts'
import { on } from '../../core/events'
import { maySend, panels } from '../../core/panels'
import { currentPlace, goTo } from '../../core/places'
import { userId } from '../../core/session'
import { attempt, ui, withLoading } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import { imageOf, type Talk, type TalkEntry } from '../../data/people/talk'
import { controls } from '../../widgets/controls/controls'
import { choosePicture } from '../../widgets/media/choose-picture'
import type { IconName } from '../../widgets/signs/icons'
import '../../widgets/layout/listing'
import type { ListingView } from '../../widgets/layout/listing'
import '../../widgets/layout/message'
import { showPerson } from '../people/show-person'
import './comment'
import './composer'
import type { Composer } from './composer'
import './message'

type Look = 'comments' | 'replies' | 'chat' | 'posts'

/** Shown when there are no entries yet. */
const invitations = {
  comments: { icon: 'discussion', key: 'noCommentsYet' },
  replies: { icon: 'discussion', key: 'noRepliesYet' },
  chat: { icon: 'chat', key: 'noMessagesYet' },
  posts: { icon: 'post', key: 'noPostsYet' },
} as const satisfies Record<Look, { icon: IconName; key: string }>

/**
 * A discussion with its entries and a field to write more. It fills the available height; slotted
 * content is shown above it.
 */
@customElement('app-talk')
export class TalkView extends LitElement {
  @property({ attribute: false }) talk!: Talk
  @property() look: Look = 'comments'
  /** The comment to show and highlight, once it has been loaded. */
  @property() sought?: Id

  /** What somebody else has just written in a chat, for screen readers. */
  @state() private news = ''

  /**
   * Undefined until the first render, hence the optional calls.
   */
  @query('app-listing') private list?: ListingView
  private row = rowOf(this.look)
  private life = new AbortController()
  /** The discussion may be in a tab that isn't shown. */
  private readonly watcher = new IntersectionObserver(entries => this.see(entries.at(-1)))
  /**
   * Apart from `life`, since the element can be hidden and shown many times while it follows the
   * same talk.
   */
  private sight = new AbortController()

  /**
   * Runs before rendering, so the template already uses the new row function. It is replaced only
   * for a new `look` or `sought`; an update for `news`, for example, keeps the rows as they are.
   */
  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('talk')) this.follow()
    if (changed.has('look') || changed.has('sought')) this.row = rowOf(this.look, this.sought)
  }

  protected override updated(changed: PropertyValues<this>) {
    // Must wait until after rendering: only then does the list have the row function that sets the
    // `sought` attribute, by which the row is found.
    if (changed.has('sought') && this.sought) void this.list?.showRow('[sought]')
  }

  /**
   * The first time, `willUpdate` does the following, once `talk` is set. Only an element that is
   * put back into the page has to begin again here, since leaving it ended everything.
   */
  override connectedCallback() {
    super.connectedCallback()
    if (this.hasUpdated) this.follow()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.watcher.disconnect()
    this.sight.abort()
    this.life.abort()
  }

  /**
   * Can be called again and again: it first ends what was bound to the previous talk, so no
   * listener is doubled or left behind.
   */
  private follow() {
    this.life.abort()
    this.life = new AbortController()
    const { signal } = this.life
    const { talk } = this
    talk.follow(signal)
    // The draft is a plain field of the talk, which Lit doesn't watch, so an update has to be
    // requested once it is recalled.
    const recall = () => void talk.recallDraft().then(() => this.requestUpdate(), console.warn)
    recall()
    // The learner may come from another window.
    on('LearnerDataChangedEvent', recall, signal)
    this.tellNews(signal)
    // Setting `talk` to another object leads back to `follow` through `willUpdate`, which also
    // ends this listener.
    const goOn = () => {
      this.talk = talk.afterLogin()
    }
    on('OnLoginEvent', goOn, signal)
    // Tells at once whether it is visible.
    this.watcher.unobserve(this)
    // Observing an element anew always brings a first report, while observing one that is already
    // observed brings none. So `see` is called for the new talk even if nothing has moved.
    this.watcher.observe(this)
  }

  private tellNews(signal: AbortSignal) {
    const { entries } = this.talk
    // The newest entry is the first of the items. It is remembered to tell a new message from
    // other changes: if the newest is deleted, the one that takes its place is older, and nothing
    // is announced. The first load isn't announced either, since there is nothing to compare with.
    let [newest] = entries.items
    const hear = () => {
      const [latest] = entries.items
      const isLater = newest && latest && (latest.createdTime ?? 0) > (newest.createdTime ?? 0)
      if (isLater && latest.userId !== userId()) {
        const said = imageOf(latest) ? text('picture') : latest.content
        this.news = labelled(latest.userName, said)
      }
      newest = latest
    }
    // Checked once for each talk that is followed; the other looks announce nothing.
    if (this.look === 'chat') entries.onChange(hear, signal)
  }

  /**
   * Gets the last report of a batch, as only the current state counts. The previous sight always
   * ends first, so at most one is open, and a hidden talk has none.
   */
  private see(entry?: IntersectionObserverEntry) {
    this.sight.abort()
    if (!entry?.isIntersecting) return
    this.sight = new AbortController()
    this.talk.see(this.sight.signal)
  }

  protected override render() {
    const { look, talk } = this
    const { icon, key } = invitations[look]
    // The handlers sit on the wrapper and serve the rows of all looks, whether they are messages
    // or comments.
    return html`<slot></slot>
      <div
        class="entries"
        @author=${this.openAuthor}
        @like=${this.like}
        @open-replies=${this.openReplies}
        @send-again=${this.sendAgain}
        @delete-entry=${this.delete}
      >
        <app-listing
          ?newest-last=${look !== 'posts'}
          data-look=${look}
          .listing=${talk.entries}
          .row=${this.row}
        >
          <app-empty icon=${icon} text=${text(key)}></app-empty>
        </app-listing>
      </div>
      <p class="said" role="status">${this.news}</p>
      <app-composer
        ?signed=${look !== 'chat'}
        ?long=${this.isAboutPosts}
        .value=${live(talk.draft)}
        placeholder=${text(this.invitation)}
        @input=${this.type}
        @send=${this.send}
        @send-picture=${this.sendPicture}
      ></app-composer>`
  }

  private get isAboutPosts() {
    // Goes by the subject, not by `look`: the comments on a single post have the look `replies`,
    // yet their subject is of the type `post`.
    return this.talk.subject.type === TalkType.post
  }

  private get invitation() {
    const { look } = this
    return look === 'chat' ? 'writeMessage' : look === 'posts' ? 'writePost' : 'writeComment'
  }

  /** What was deleted if the service takes no entry here. A conversation goes with the account of either learner. */
  private get gone() {
    if (this.look === 'chat') return text('personGone')
    if (this.look !== 'replies') return undefined
    return text(this.isAboutPosts ? 'postRemoved' : 'commentRemoved')
  }

  private type(event: Event) {
    this.talk.draft = (event.target as Composer).value
  }

  /** The text stays in the field until it is sent. */
  private async send({ detail: content, target }: CustomEvent<string>) {
    // The field is emptied only after both checks, so a refused text isn't lost.
    const { talk } = this
    if (!(await maySend())) return
    if (!content.trim()) {
      // For messages and posts, the placeholder of the field serves as the hint, too.
      const isComment = this.invitation === 'writeComment'
      return ui.toast(text(isComment ? 'emptyCommentWarning' : this.invitation))
    }
    // Both must be emptied: the draft, from which the next render takes the value, and the field
    // itself, as changing the draft doesn't render.
    talk.draft = (target as Composer).value = ''
    await this.show(talk.write(content))
  }

  private async sendPicture() {
    if (!(await maySend())) return
    const picture = await choosePicture()
    if (!picture) return
    // The upload comes first, since the entry needs its path. If it throws, `write` isn't reached,
    // and no entry without a picture is made.
    await attempt(async () => {
      const path = await learner().uploads.add(picture, 'discussions')
      await this.show(this.talk.write('', path))
    })
  }

  /**
   * Takes a promise that is already running, so the list goes to the newest entry without waiting
   * for the sending to end.
   */
  private async show(sent: Promise<void>) {
    this.list?.showNewest()
    await attempt(() => sent, this.gone, text('sentLater'))
  }

  private async sendAgain({ detail: entry }: CustomEvent<TalkEntry>) {
    await this.show(this.talk.send(entry))
  }

  /**
   * Here the liked entry itself may be gone, while `gone` is about what the entries belong to.
   * Below a post, that is a comment, not the post.
   */
  private like({ detail: entry }: CustomEvent<TalkEntry>) {
    const gone = text(this.look === 'posts' ? 'postRemoved' : 'commentRemoved')
    return attempt(() => this.talk.like(entry), gone)
  }

  private async delete({ detail: entry }: CustomEvent<TalkEntry>) {
    const question = { text: text('confirmDelete'), buttons: [text('delete'), text('cancel')] }
    // An entry that has a `state`, being sent or failed, is removed without a question and without
    // a notice of success. For the others, only the first button, with index 0, goes on.
    if (!entry.state && (await ui.ask(question)) !== 0) return
    const isDone = await attempt(() => withLoading(() => this.talk.remove(entry)))
    if (isDone && !entry.state) ui.toast(text('successfullyDone'))
  }

  /**
   * Posts open as a place of their own, with the current place as the previous one; comments open
   * their replies in a panel.
   */
  private openReplies({ detail: entry }: CustomEvent<TalkEntry>) {
    if (this.look === 'posts') goTo({ name: 'post', post: entry, previous: currentPlace() })
    else panels.replies(entry)
  }

  private async openAuthor({ detail: { userId: id } }: CustomEvent<TalkEntry>) {
    // A tap on one's own portrait does nothing.
    if (id === userId()) return
    await attempt(() => showPerson(id))
  }

  static override styles = [
    controls,
    css`
    :host {
      position: relative;
      display: flex;
      flex-direction: column;
      height: 100%;
      min-height: 0;
    }
    .entries {
      flex: 1;
      min-height: 0;
      padding: var(--space-4);
      overflow: hidden auto;
      overscroll-behavior: contain;
    }
    app-listing {
      max-width: var(--page-width);
      margin-inline: auto;
    }
    [data-look='chat'] {
      --row-gap: 3px;
    }
    @container (min-width: 62rem) {
      :host {
        --page-width: 48rem;
      }
    }
    app-composer {
      flex: none;
    }
    /* The subject of the discussion. */
    ::slotted(.about) {
      flex: none;
      max-height: 32dvh;
      padding: var(--space-4) max(var(--space-4), (100% - var(--page-width)) / 2);
      overflow: auto;
      border-bottom: 1px solid var(--color-line);
    }
    /* With large text on a phone, the subject would cover the entries, so it scrolls with them. */
    @container (max-width: 16rem) {
      :host {
        overflow: hidden auto;
        overscroll-behavior: contain;
      }
      .entries {
        flex: 1 0 auto;
        overflow: visible;
      }
      ::slotted(.about) {
        max-height: none;
      }
      app-composer {
        position: sticky;
        z-index: 1;
        bottom: 0;
      }
    }
  `,
  ]
}

/** Makes the rows. The list only makes them again with another function. */
const rowOf = (look: Look, sought?: Id) => (entry: TalkEntry, above?: TalkEntry) => {
  if (look === 'chat') return html`<app-message .entry=${entry} .above=${above}></app-message>`
  // Has no `chat`, which has returned above. Replies get no label, as they can't be answered in
  // turn.
  const answers = { comments: text('reply'), posts: text('comment'), replies: undefined }[look]
  const isSought = entry.id === sought
  return html`<app-comment ?sought=${isSought} .entry=${entry} .answers=${answers}></app-comment>`
}

declare global {
  interface HTMLElementTagNameMap {
    'app-talk': TalkView
  }
}
