import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, query, state } from 'lit/decorators.js'
import { repeat } from 'lit/directives/repeat.js'
import { isOwn, isTask } from '../../model/learning/topics'
import type { ItemInfo, Topic } from '../../model/records'
import { TopicType } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import { text } from '../../texts'
import '../../widgets/controls/button'
import type { Button } from '../../widgets/controls/button'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/layout/message'
import type { Failed } from '../../widgets/layout/message'
import { tell } from '../../widgets/tell'
import '../../widgets/topics/topic-item'
import type { TopicItem } from '../../widgets/topics/topic-item'
import type { Next } from '../home/next-topic'

/** What lies in a folder, as a list shows it. */
export interface Shelf {
  folder: Topic
  /** Missing while they load. */
  topics?: readonly Topic[]
  /** Where to go on with new questions; only home asks for it. */
  next?: Next
  failed?: boolean
  /** Of a notebook: only what the learner wrote. */
  onlyMine?: boolean
  /** How others rated the tasks of a notebook. */
  ratings?: ReadonlyMap<Id, ItemInfo>
  /** Topics that there is a page of advice for. */
  tips?: ReadonlySet<Id>
  /** Where each topic lies, for a list from several folders. */
  paths?: ReadonlyMap<Id, string>
}

const atFirst = 24
/** Near enough for the scroll bar; a row that is there has its own height. */
const rowHeight = 85

/** The topics of a folder, with what can be done in it. */
@customElement('app-topic-list')
export class TopicList extends LitElement {
  declare readonly tells: TopicItem['tells'] &
    Failed['tells'] & { create: Topic; theory: Topic; import: undefined; 'only-mine': boolean }

  @property({ attribute: false }) shelf!: Shelf
  @property({ type: Boolean }) admin = false

  /** Long lists get their rows as they come near, so that the first ones are there at once. */
  @state() private shown = atFirst
  @query('.near') private near?: HTMLElement

  private readonly watcher = new IntersectionObserver(entries => this.grow(entries.at(-1)))

  protected override willUpdate(changed: PropertyValues<this>) {
    const before = changed.get('shelf')
    if (before && before.folder.id !== this.shelf.folder.id) this.shown = atFirst
  }

  protected override render() {
    const { topics, failed } = this.shelf
    if (failed) return html`<app-failed></app-failed>`
    if (!topics) return waitingRows()
    return html`${this.tools(topics)} ${topics.length ? this.rows(topics) : this.empty()}`
  }

  private empty() {
    return this.shelf.paths
      ? html`<app-empty icon="search" text=${text('noDataFound')}></app-empty>`
      : html`<app-empty icon="folder" text=${text(this.missing)}>${this.create('primary')}</app-empty>`
  }

  private get missing() {
    if (isOwn(this.shelf.folder)) return 'emptyOwnTopics'
    return this.isNotebook ? 'emptyNotebook' : 'emptyFolder'
  }

  private create(look: Button['look']) {
    const { folder } = this.shelf
    const search = isOwn(folder)
      ? html`<app-button look="secondary" @click=${() => tell(this, 'import')}
          >${text('importLabel')}</app-button
        >`
      : nothing
    return isOwn(folder) || this.isNotebook
      ? html`<app-button look=${look} icon="add" @click=${() => tell(this, 'create', folder)}
          >${text(createLabel(folder))}</app-button
        >${search}`
      : nothing
  }

  /** Texts of learners lie at the end of the tree; what holds folders isn't written to. */
  private get isNotebook() {
    const { folder, topics = [] } = this.shelf
    return isTask(folder) && !topics.some(({ childrentTopics }) => childrentTopics.length > 0)
  }

  private tools(topics: readonly Topic[]) {
    const { folder, onlyMine } = this.shelf
    const theory = folder.contents.length
      ? html`<app-button look="secondary" icon="book" @click=${() => tell(this, 'theory', folder)}
          >${text('theory')}</app-button
        >`
      : nothing
    const filter = this.isNotebook
      ? [false, true].map(
          mine => html`<button
              class="filter"
              aria-pressed=${mine === Boolean(onlyMine)}
              @click=${() => tell(this, 'only-mine', mine)}
            >
              ${text(mine ? 'myTopic' : 'selectAllOption')}
            </button>`,
        )
      : nothing
    const create = topics.length ? this.create('secondary') : nothing
    return html`<div class="tools">${filter}${theory}${create}</div>`
  }

  private rows(topics: readonly Topic[]) {
    const { paths, ratings, tips } = this.shelf
    const rest = topics.length - this.shown
    return html`<div class="rows">
        ${repeat(
          topics.slice(0, this.shown),
          ({ id }) => id,
          topic => html`<app-topic-item
            .topic=${topic}
            .path=${paths?.get(topic.id!) ?? ''}
            .rating=${ratings?.get(topic.id!)}
            ?tips=${tips?.has(topic.id!)}
            ?admin=${this.admin}
          ></app-topic-item>`,
        )}
      </div>
      ${
        rest > 0
          ? html`<div class="rest" style="height: ${rest * rowHeight}px"><div class="near"></div></div>`
          : nothing
      }`
  }

  protected override updated() {
    // Observed anew, it tells once more where it lies: further rows may be needed at once.
    this.watcher.disconnect()
    if (this.near) this.watcher.observe(this.near)
  }

  private grow(entry?: IntersectionObserverEntry) {
    if (!entry?.isIntersecting) return
    const missing = (innerHeight - entry.boundingClientRect.top) / rowHeight
    this.shown += Math.ceil(missing) + atFirst
  }

  override connectedCallback() {
    super.connectedCallback()
    this.requestUpdate()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.watcher.disconnect()
  }

  static override styles = [
    controls,
    css`
      :host {
        display: block;
      }
      .rows {
        display: grid;
        gap: var(--space-3);
      }
      .tools {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-2);
        margin-bottom: var(--space-3);
      }
      .tools:not(:has(*)) {
        display: none;
      }
      .filter {
        min-height: var(--touch);
        padding: 0 var(--space-4);
        border: 1px solid var(--color-line);
        border-radius: var(--radius-full);
        background: var(--color-surface);
        color: var(--color-action);
        font-weight: var(--weight-medium);
      }
      .filter[aria-pressed='true'] {
        border-color: transparent;
        background: var(--color-action);
        color: #fff;
      }
      .rest {
        position: relative;
      }
      .near {
        position: absolute;
        inset: -1500px 0 0;
        pointer-events: none;
      }
      .waiting {
        display: grid;
        gap: var(--space-3);
        animation: appear 400ms 200ms both;
      }
      .waiting span {
        height: 112px;
        border-radius: var(--radius-m);
        background: var(--color-sunken);
      }
      @keyframes appear {
        from {
          opacity: 0;
        }
      }
    `,
  ]
}

/** Grey rows, for those who have to wait long enough to wonder. */
const waitingRows = () =>
  html`<div class="waiting" role="status" aria-label=${text('loading')}>
    ${[1, 2, 3, 4].map(() => html`<span></span>`)}
  </div>`

function createLabel({ type }: Topic) {
  if (type === TopicType.speaking) return 'createSpeaking'
  return type === TopicType.writing ? 'createWriting' : 'newTopicTitle'
}

declare global {
  interface HTMLElementTagNameMap {
    'app-topic-list': TopicList
  }
}
