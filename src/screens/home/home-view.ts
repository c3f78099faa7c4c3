import { css, html, nothing } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { View } from '../../frame/view'
import type { Today } from '../../games/today'
import { TopicType } from '../../model/codes'
import { EditionConfig } from '../../model/edition'
import { standingIn } from '../../model/topics'
import { text } from '../../texts'
import '../../widgets/icon-button'
import type { IconName } from '../../widgets/icons'
import '../../widgets/message'
import '../../widgets/tabs'
import type { Tabs } from '../../widgets/tabs'
import { tell } from '../../widgets/tell'
import '../category/topic-list'
import type { Shelf, TopicList } from '../category/topic-list'
import './next-step'
import type { NextStep } from './next-step'

const icons: Record<number, IconName> = {
  [TopicType.tests]: 'test',
  [TopicType.cards]: 'cards',
  [TopicType.vocabulary]: 'dictionary',
  [TopicType.own]: 'folder',
  [TopicType.grammar]: 'book',
  [TopicType.speaking]: 'record',
  [TopicType.writing]: 'note',
}

/** A tab for each root of the topics. */
@customElement('app-home')
export class HomeView extends View {
  declare readonly tells: View['tells'] &
    TopicList['tells'] &
    NextStep['tells'] &
    Tabs['tells'] &
    Record<'calendar' | 'share', undefined>

  override heading = EditionConfig.appName
  override searchFor = text('search')
  @property({ attribute: false }) shelves: readonly Shelf[] = []
  @property({ type: Number }) selected = 0
  /** What the search found; nothing while nobody searches. */
  @property({ attribute: false }) results?: Shelf
  /** Missing until it is counted. */
  @property({ attribute: false }) today?: Today
  @property({ type: Boolean }) admin = false
  @property({ attribute: false }) hasDetail = true
  @property({ type: Boolean }) hasCalendar = false
  @property({ type: Boolean }) canShare = false

  protected override hasBack = false

  @query('.page[data-shown]') private page?: HTMLElement

  protected override actions() {
    return html`${
      this.hasCalendar
        ? html`<app-icon-button
            icon="calendar"
            label=${text('reviewCalendar')}
            .count=${this.today?.due ?? 0}
            @click=${() => tell(this, 'calendar')}
          ></app-icon-button>`
        : nothing
    }
    ${
      this.canShare
        ? html`<app-icon-button
            icon="share"
            label=${text('share')}
            @click=${() => tell(this, 'share')}
          ></app-icon-button>`
        : nothing
    }`
  }

  protected override content() {
    const { shelves, selected, results } = this
    if (results) return this.searched(results)
    if (!shelves.length) return html`<app-empty text=${text('noDataFound')}></app-empty>`
    return html`<app-tabs
      .tabs=${shelves.map(({ folder }) => ({ label: folder.name, icon: icons[folder.type] }))}
      .selected=${selected}
    >
      ${shelves.map(
        (shelf, position) => html`<div
          class="page"
          role="tabpanel"
          aria-label=${shelf.folder.name}
          ?data-shown=${position === selected}
        >
          <div class="column">
            ${this.nextStep(shelf)}
            <app-topic-list
              .shelf=${shelf}
              .hasDetail=${this.hasDetail}
              ?admin=${this.admin}
            ></app-topic-list>
          </div>
        </div>`,
      )}
    </app-tabs>`
  }

  private nextStep({ next, topics }: Shelf) {
    const isSeen = !next && topics?.some(topic => standingIn(topic).levels > 0)
    // Who has met all questions of a tab goes on in another one.
    const elsewhere = isSeen ? this.shelves.find(shelf => shelf.next)?.next : undefined
    return html`<app-next-step
      .next=${next ?? elsewhere}
      .today=${topics && this.today}
      ?isSeen=${isSeen}
    ></app-next-step>`
  }

  /** The tabs are there before their topics; a sign that they load would only flash. */
  protected override waiting() {
    return this.shelves.length ? this.content() : nothing
  }

  private searched(results: Shelf) {
    return html`<div class="page" data-shown>
      <app-topic-list class="column" .shelf=${results} .hasDetail=${this.hasDetail}></app-topic-list>
    </div>`
  }

  /** Each tab scrolls by itself. */
  override get scrollPosition() {
    return this.page?.scrollTop ?? 0
  }

  override async scrollBackTo(position: number) {
    await this.layout()
    if (this.page) this.page.scrollTop = position
  }

  static override styles = [
    View.styles,
    css`
      main {
        overflow: hidden;
        padding: 0;
      }
      main > * {
        max-width: none;
      }
      .page {
        height: 100%;
        overflow: hidden auto;
        overscroll-behavior-y: contain;
      }
      .column {
        display: grid;
        gap: var(--space-4);
        max-width: var(--page-width);
        margin-inline: auto;
        padding: var(--space-4);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-home': HomeView
  }
}
