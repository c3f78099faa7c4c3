import { css, html, nothing } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { View } from '../../frame/view'
import { TopicType } from '../../model/codes'
import { EditionConfig } from '../../model/edition'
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
import { nextTopic } from './next-topic'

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
    Tabs['tells'] & { share: undefined }

  override heading = EditionConfig.appName
  override searchFor = text('search')
  @property({ attribute: false }) shelves: readonly Shelf[] = []
  @property({ type: Number }) selected = 0
  /** What the search found; nothing while nobody searches. */
  @property({ attribute: false }) results?: Shelf
  /** Questions that are up for review today, and those that were answered today. */
  @property({ type: Number }) due = 0
  @property({ type: Number }) practised = 0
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
            .count=${this.due}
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
            <app-next-step
              .next=${nextTopic(shelf.topics ?? [])}
              .due=${this.hasCalendar ? this.due : 0}
              .practised=${this.practised}
            ></app-next-step>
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
