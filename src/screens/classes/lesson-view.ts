/*
 * Lays out a lesson as a reading page, a documents page if there are any, and the comments. The
 * data comes in through properties that may be filled one after another, and parts without data
 * are left out until then. Choices of the learner leave through `tell`. After each render, an
 * observer is attached to the practice section; its result decides whether a round button for
 * scrolling there is shown.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, query, state } from 'lit/decorators.js'
import type { DocumentInfo, Topic, VideoScenario } from '../../../shared/records'
import { amount, counted, text } from '../../../shared/texts'
import type { Talk } from '../../data/people/talk'
import { PagedView } from '../../frame/paged-view'
import '../../widgets/controls/button'
import '../../widgets/controls/icon-button'
import { list } from '../../widgets/layout/list'
import '../../widgets/layout/list-item'
import '../../widgets/media/markup'
import '../../widgets/layout/message'
import type { Failed } from '../../widgets/layout/message'
import { tell } from '../../widgets/tell'
import '../../widgets/topics/topic-item'
import type { TopicItem } from '../../widgets/topics/topic-item'
import { talkPage } from './talk-page'

/** A lesson with its text, documents and practice. */
@customElement('app-lesson')
export class LessonView extends PagedView {
  /**
   * Includes the events of `app-failed`, which takes the place of the documents when they could
   * not be loaded.
   */
  declare readonly tells: PagedView['tells'] &
    TopicItem['tells'] &
    Failed['tells'] & { document: DocumentInfo; next: Topic }

  /** HTML from the content. */
  @property() description = ''
  @property({ attribute: false }) video?: VideoScenario
  @property({ attribute: false }) topics: readonly Topic[] = []
  /**
   * Kept apart from `documents`: this number decides whether the page exists and what its label
   * says, even while the list itself is still undefined.
   */
  @property({ type: Number }) documentCount = 0
  @property({ attribute: false }) documents?: readonly DocumentInfo[]
  @property({ type: Boolean }) documentsFailed = false
  @property({ attribute: false }) talk!: Talk
  @property({ type: Number }) commentCount = 0
  /** The next lesson of the course. */
  @property({ attribute: false }) next?: Topic

  /**
   * Looked up in the rendered content on each access, so it is empty whenever there are no
   * practice topics to render.
   */
  @query('.practice') private practice?: HTMLElement
  /** Whether the learner must scroll to see the practice button. */
  @state() private isPracticeBelow = false

  /**
   * Kept so that it can be disconnected before the next one replaces it; at most one observes at a
   * time.
   */
  private watcher?: IntersectionObserver

  /**
   * The reading page keeps index 0, which the scroll button relies on. The comments move: they
   * have index 1 without documents and 2 with them.
   */
  protected override content() {
    return html`${this.pages([
      { label: text('content'), icon: 'book', content: this.reading() },
      ...(this.documentCount
        ? [
            {
              label: counted(text('document'), this.documentCount),
              icon: 'document' as const,
              content: this.documentList(),
            },
          ]
        : []),
      talkPage(this.talk, this.commentCount),
    ])}
    ${
      this.isPracticeBelow && this.selected === 0
        ? html`<app-icon-button
            class="down"
            icon="open"
            label=${text('practiseNow')}
            @click=${() => this.practice?.scrollIntoView({ behavior: 'smooth' })}
          ></app-icon-button>`
        : nothing
    }`
  }

  /**
   * Video, text, practice and next lesson appear in this order, each only if present. A
   * description of nothing but spaces counts as absent, so no empty card is drawn.
   */
  private reading() {
    const { description, next, topics, video } = this
    return html`${video ? this.film(video) : nothing}
    ${
      description.trim()
        ? html`<article>
            <h2 class="said">${text('content')}</h2>
            <app-markup .text=${description}></app-markup>
          </article>`
        : nothing
    }
    ${
      topics.length
        ? html`<section class="practice">
            <h2>${text('practiseNow')}</h2>
            <div role="list">
              ${topics.map(topic => html`<app-topic-item role="listitem" .topic=${topic}></app-topic-item>`)}
            </div>
          </section>`
        : nothing
    }
    ${
      next
        ? html`<div class="list">
            <app-list-item
              more
              icon="lesson"
              heading=${next.name}
              text=${text('nextLesson')}
              @click=${() => tell(this, 'next', next)}
            ></app-list-item>
          </div>`
        : nothing
    }`
  }

  /** Pages of our own run no scripts: they could reach the app around them. */
  private film({ caption, heading, url }: VideoScenario) {
    const isOurs = url.startsWith('/documents/')
    if (!isOurs && !url.startsWith('https://')) return nothing
    // An empty `sandbox` applies all restrictions. Pages from elsewhere get scripts and keep their
    // own origin; without `allow-same-origin` the browser would deny them their cookies and
    // storage.
    return html`<figure>
      <iframe
        src=${url}
        title=${heading || text('content')}
        sandbox=${isOurs ? '' : 'allow-scripts allow-same-origin allow-presentation'}
        allowfullscreen
      ></iframe>
      <figcaption><b>${heading}</b>${caption}</figcaption>
    </figure>`
  }

  /**
   * A failure replaces the whole list, while documents not yet loaded give an empty one. Sizes are
   * rounded up to full kB: 1000 bytes show as 1 kB, 1001 as 2 kB.
   */
  private documentList() {
    if (this.documentsFailed) return html`<app-failed></app-failed>`
    return html`<div class="list" role="list">
      ${this.documents?.map(
        document => html`<app-list-item
          more
          icon="document"
          heading=${document.title}
          text="${amount(Math.ceil(document.size / 1000))} kB"
          @click=${() => tell(this, 'document', document)}
        ></app-list-item>`,
      )}
    </div>`
  }

  /**
   * Runs after every render, because the practice section may have just been added, replaced or
   * removed. A new observer reports once right away and may set `isPracticeBelow`, which renders
   * again; the next report then brings the same value, and Lit does not render for an unchanged
   * value, so this settles.
   */
  protected override updated() {
    this.watcher?.disconnect()
    if (!this.practice) return
    this.watcher = new IntersectionObserver(([entry]) => {
      const { isIntersecting, boundingClientRect } = entry!
      // Being out of sight is not enough: the section may also have been scrolled past. A top edge
      // at 900 in a window 700 high lies below and gives true; one at -300 lies above and, if
      // nothing of it is visible, gives false.
      this.isPracticeBelow = !isIntersecting && boundingClientRect.top > 0
    })
    this.watcher.observe(this.practice)
  }

  /**
   * The observer would otherwise go on watching an element that has left the page.
   */
  override disconnectedCallback() {
    super.disconnectedCallback()
    this.watcher?.disconnect()
  }

  /**
   * `main` is positioned so that the scroll button, placed absolutely, keeps to its corner.
   */
  static override styles = [
    PagedView.styles,
    list,
    css`
      main {
        position: relative;
      }
      figure {
        display: grid;
        gap: var(--space-2);
        margin: 0;
      }
      iframe {
        width: 100%;
        aspect-ratio: 16 / 9;
        border: 0;
        border-radius: var(--radius-m);
        background: var(--color-dark);
      }
      article {
        padding: var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      .practice,
      .practice > div {
        display: grid;
        gap: var(--space-3);
      }
      h2 {
        margin: var(--space-2) 0 0;
        font-size: var(--text-l);
      }
      .down {
        position: absolute;
        right: 15px;
        bottom: 70px;
        width: auto;
        border-radius: 50%;
        background: var(--color-action);
        box-shadow: var(--shadow-2);
        color: #fff;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-lesson': LessonView
  }
}
