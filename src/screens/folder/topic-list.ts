/*
 * Draws one shelf: placeholders while its topics are missing, a failure message, a hint if it is
 * empty, or the topics with buttons above them. It loads nothing itself but sends events, and the
 * activity replaces `shelf` in return. Long lists are rendered in parts: `rows` leaves a spacer
 * for the rest, `updated` watches a marker in it, and `grow` raises `shown` when the marker comes
 * near, which leads to the next update. This goes on until no marker is needed or it is out of
 * reach.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, query, state } from 'lit/decorators.js'
import { repeat } from 'lit/directives/repeat.js'
import { isOwn, isTask } from '../../../shared/learning/topics'
import type { ItemInfo, Topic } from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import '../../widgets/controls/button'
import type { Button } from '../../widgets/controls/button'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/layout/message'
import type { Failed } from '../../widgets/layout/message'
import { tell } from '../../widgets/tell'
import '../../widgets/topics/topic-item'
import type { Next } from '../../games/asking/next-topic'
import type { TopicItem } from '../../widgets/topics/topic-item'

/** The content of a folder, for a list. */
export interface Shelf {
  folder: Topic
  /** Undefined while loading. */
  topics?: readonly Topic[]
  /** The next topic with new questions, on the home screen; missing until it is known. */
  next?: Next
  /**
   * Set by `fill` only if there were no topics before. After a failed refresh, the old list
   * therefore stays in sight.
   */
  failed?: boolean
  /** In notebooks: whether only the learner's own texts are shown. */
  onlyMine?: boolean
  /** In notebooks: the ratings of the texts. */
  ratings?: ReadonlyMap<Id, ItemInfo>
  /** The topics that have a page of exam advice. */
  tips?: ReadonlySet<Id>
  /** The path of each topic, if the list contains topics from several folders. */
  paths?: ReadonlyMap<Id, string>
}

/**
 * The number of rows at the start, and also the reserve that `grow` adds each time.
 */
const atFirst = 24
/** An estimate for each topic that isn't rendered yet, used for the scroll bar. */
const rowHeight = 85

/** The topics of a folder, with buttons to add some. */
@customElement('app-topic-list')
export class TopicList extends LitElement {
  declare readonly tells: TopicItem['tells'] &
    Failed['tells'] & { create: Topic; theory: Topic; import: undefined; 'only-mine': boolean }

  @property({ attribute: false }) shelf!: Shelf
  @property({ type: Boolean }) admin = false
  /** Leads screen readers to the list, where a screen has more than that. */
  @property() heading = ''
  /** Shows topics as tiles. */
  @property({ type: Boolean, reflect: true }) tiles = false

  /** The number of rendered rows. More are added while the learner scrolls. */
  @state() private shown = atFirst
  /**
   * Exists only while some rows aren't rendered yet.
   */
  @query('.near') private near?: HTMLElement

  /**
   * Several entries may arrive in one batch; the last tells the current state.
   */
  private readonly watcher = new IntersectionObserver(entries => this.grow(entries.at(-1)))

  protected override willUpdate(changed: PropertyValues<this>) {
    // `changed` holds the previous shelf, which is undefined on the first update. New data for the
    // same folder keeps the number of rows, so that a refresh doesn't shorten the list under the
    // learner's finger. Only another folder starts again with 24.
    const before = changed.get('shelf')
    if (before && before.folder.id !== this.shelf.folder.id) this.shown = atFirst
  }

  protected override render() {
    // The order counts: `failed` comes first, since a failed first load has no topics either and
    // would otherwise show placeholders forever.
    const { topics, failed } = this.shelf
    if (failed) return html`<app-failed></app-failed>`
    if (!topics) return waitingRows()
    return html`${this.heading ? html`<h2 class="said">${this.heading}</h2>` : nothing}
      ${this.tools(topics)} ${topics.length ? this.rows(topics) : this.empty()}`
  }

  private empty() {
    if (isOwn(this.shelf.folder)) {
      // Only needed until the first topic is there.
      void import('./first-own-topic')
      // The element may be rendered before its module has arrived. The browser upgrades it then,
      // and the listener is already in place. The folder is added here because `make` carries
      // none.
      return html`<app-first-own-topic @make=${() => tell(this, 'create', this.shelf.folder)}></app-first-own-topic>`
    }
    // A list with `paths` gathers topics from several folders, so there is no single folder to
    // which a new one could be added, and the button is left out.
    return this.shelf.paths
      ? html`<app-empty icon="search" text=${text('noDataFound')}></app-empty>`
      : html`<app-empty icon="folder" text=${text(this.missing)}>${this.create('primary')}</app-empty>`
  }

  private get missing() {
    return this.isNotebook ? 'emptyNotebook' : 'emptyFolder'
  }

  private create(look: Button['look']) {
    const { folder } = this.shelf
    const search = isOwn(folder)
      ? html`<app-button look="secondary" @click=${() => tell(this, 'import')}
          >${text('importLabel')}</app-button
        >`
      : nothing
    // In folders that are neither the learner's own nor a notebook, nothing can be added, and the
    // result is empty.
    return isOwn(folder) || this.isNotebook
      ? html`<app-button look=${look} icon="add" @click=${() => tell(this, 'create', folder)}
          >${text(createLabel(folder))}</app-button
        >${search}`
      : nothing
  }

  /** Learners can only add texts to the innermost folders. */
  private get isNotebook() {
    // An empty task folder counts as a notebook too, so the first text can be written there. One
    // topic with children is enough to rule it out.
    const { folder, topics = [] } = this.shelf
    return isTask(folder) && !topics.some(({ childTopics }) => childTopics.length > 0)
  }

  private tools(topics: readonly Topic[]) {
    const { folder, onlyMine } = this.shelf
    const theory = folder.contents.length
      ? html`<app-button look="secondary" icon="book" @click=${() => tell(this, 'theory', folder)}
          >${text('theory')}</app-button
        >`
      : nothing
    // Two buttons act as one switch. `onlyMine` may be missing, which `Boolean` turns into false,
    // so that the button for all texts appears pressed.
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
    // For an empty list, `empty` offers the button itself, and it would appear twice. If all three
    // parts are missing, the style for `.tools` without children hides the row with its margin.
    const create = topics.length ? this.create('secondary') : nothing
    return html`<div class="tools">${filter}${theory}${create}</div>`
  }

  private rows(topics: readonly Topic[]) {
    const { paths, ratings, tips } = this.shelf
    // Zero or less once `shown` has reached the length, and then there is no spacer. With 100
    // topics and 24 shown, 76 are left: 76 × 85 = 6460px in one column, or 3230px in two.
    const rest = topics.length - this.shown
    // Only some topics are in the document, so each item states its position and the full number
    // for screen readers. The key by id lets a row keep its element when topics are inserted above
    // it.
    return html`<div class=${this.tiles ? 'tiles' : 'rows'} style="--count: ${topics.length}" role="list">
        ${repeat(
          topics.slice(0, this.shown),
          ({ id }) => id,
          (topic, index) => html`<app-topic-item
            role="listitem"
            aria-setsize=${topics.length}
            aria-posinset=${index + 1}
            .topic=${topic}
            .path=${paths?.get(topic.id!) ?? ''}
            .rating=${ratings?.get(topic.id!)}
            ?tips=${tips?.has(topic.id!)}
            ?admin=${this.admin}
            ?tile=${this.tiles}
          ></app-topic-item>`,
        )}
      </div>
      ${
        rest > 0
          ? html`<div class="rest" style="height: calc(${rest * rowHeight}px / ${this.tiles ? 1 : 'var(--card-columns)'})"><div class="near"></div></div>`
          : nothing
      }`
  }

  protected override updated() {
    // Observing again triggers another callback, in case even more rows are needed.
    this.watcher.disconnect()
    // After the last rows there is no marker, so nothing is watched and the cycle ends.
    if (this.near) this.watcher.observe(this.near)
  }

  private grow(entry?: IntersectionObserverEntry) {
    if (!entry?.isIntersecting) return
    // Counts the rows between the marker and the lower edge of the window. In a window of 800px
    // with the marker at -50px, 850 / 85 gives 10, so 34 rows are added. After a long jump with
    // the scroll bar the distance is greater, and so is the step.
    const missing = (innerHeight - entry.boundingClientRect.top) / rowHeight
    this.shown += Math.ceil(missing) + atFirst
  }

  /**
   * Leaving the document has stopped the watcher, and coming back alone causes no update. Without
   * this request, a list put back into the page would no longer grow.
   */
  override connectedCallback() {
    super.connectedCallback()
    this.requestUpdate()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.watcher.disconnect()
  }

  /**
   * The marker reaches 1500px above the spacer, so rows are added before the learner gets there.
   * It lies over rendered rows and must let taps through. `--count` limits the height of tiles on
   * wide screens: four tiles give (4 + 2) / 3 = 2 rows, at most 72rem.
   */
  static override styles = [
    controls,
    css`
      :host {
        position: relative;
        display: block;
      }
      .rows {
        display: grid;
        grid-template-columns: repeat(var(--card-columns), minmax(0, 1fr));
        align-items: start;
        gap: var(--space-3);
      }
      .tiles {
        display: grid;
        grid-template-columns: repeat(auto-fill, minmax(min(100%, max(8.25rem, 13ch, 18%)), 1fr));
        gap: var(--space-3);
      }
      /* Up to three tiles share a row, on a laptop beside the next step and on a tablet below it. */
      @media (min-width: 44rem) and (min-height: 40rem), (min-width: 62rem) {
        .tiles {
          --largest-picture: 7.5rem;
          grid-template-columns: repeat(auto-fit, minmax(calc((100% - 2 * var(--space-4)) / 3), 1fr));
          grid-auto-rows: minmax(15.75rem, auto);
          gap: var(--space-4);
        }
        .tiles:has(> :only-child) {
          grid-template-columns: repeat(2, minmax(0, 1fr));
        }
      }
      /* There, a few tiles fill the height, unless they would become too high. */
      @media (min-width: 62rem) {
        :host([tiles]) {
          display: flex;
          flex-direction: column;
        }
        .tiles {
          flex: 1;
          grid-auto-rows: minmax(13.75rem, 1fr);
          max-height: calc((var(--count) + 2) / 3 * 36rem);
        }
        .tiles:has(> :only-child) {
          max-height: 20rem;
        }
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

/** Grey placeholder rows, which appear only after a delay. */
const waitingRows = () =>
  html`<div class="waiting" role="status" aria-label=${text('loading')}>
    ${[1, 2, 3, 4].map(() => html`<span></span>`)}
  </div>`

/**
 * Returns the key of a text, not the text itself. Any type besides the two kinds of notebook gets
 * the label for a new topic.
 */
function createLabel({ type }: Topic) {
  if (type === TopicType.speaking) return 'createSpeaking'
  return type === TopicType.writing ? 'createWriting' : 'newTopicTitle'
}

declare global {
  interface HTMLElementTagNameMap {
    'app-topic-list': TopicList
  }
}
