import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { lookOf } from '../../../shared/learning/topic-look'
import { isOwn, standingIn } from '../../../shared/learning/topics'
import { TopicType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { pictureAddress } from '../../core/picture-address'
import { isLoggedIn } from '../../core/session'
import { network } from '../../device/network'
import { sharing } from '../../device/share'
import { PagedView } from '../../frame/paged-view'
import { cardScreen } from '../../frame/view'
import type { Today } from '../../games/asking/today'
import '../../widgets/controls/icon-button'
import type { IconName } from '../../widgets/signs/icons'
import '../../widgets/layout/message'
import '../../widgets/signs/dots'
import { tell } from '../../widgets/tell'
import '../folder/topic-list'
import type { Shelf, TopicList } from '../folder/topic-list'
import { needsAccount } from '../people/needs-account'
import './next-step'
import type { Next } from '../../games/asking/next-topic'
import type { ExtrasLook } from './home-parts'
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

/** Whether the edition has an exam score, vocabulary or updates of topics on its home screen. */
export const hasExtras =
  EditionConfig.appMode === 'language' ||
  EditionConfig.hasExamScore ||
  !EditionConfig.hasFixedTopics

/** For folders that have no picture of their own, beside others that do. */
const usualPictures: Record<number, string> = {
  [TopicType.vocabulary]: 'images/icon/vocabulary.svg',
  [TopicType.own]: 'images/icon/folder.svg',
}

/**
 * Parts of the home screen that only some editions have. They are in a separate file to save loading
 * time.
 */
export interface Extras {
  readonly look: ExtrasLook
  above(): unknown
  /** Content above the topics of a tab. */
  before(shelf: Shelf): unknown
  /** The buttons below the topics, which wide screens show in place of those above, so that the Tab key follows. */
  after(shelf: Shelf): unknown
}

/** The home screen, with a tab for each root topic. */
@customElement('app-home')
export class HomeView extends PagedView {
  declare readonly tells: PagedView['tells'] &
    TopicList['tells'] &
    NextStep['tells'] &
    Record<'calendar' | 'challenge' | 'share', undefined>

  override heading = EditionConfig.appName
  override searchFor = text('search')
  @property({ attribute: false }) shelves: readonly Shelf[] = []
  /** The search results; undefined if there is no search. */
  @property({ attribute: false }) results?: Shelf
  /** Undefined while loading. */
  @property({ attribute: false }) today?: Today
  @property({ type: Boolean }) admin = false
  @property({ attribute: false }) extras?: Extras
  /** Whether the learner's progress on other devices isn't here yet. */
  @property({ type: Boolean }) isArriving = false
  /** Whether today's reviews are here already. */
  @property({ type: Boolean }) hasDue = false
  /** The next step outside of the tabs, when all their questions were answered. */
  @property({ attribute: false }) onward?: Next
  /** Whether all tabs were loaded that can have the next step. */
  @property({ type: Boolean }) isFilled = false

  protected override hasBack = false

  protected override actions() {
    return html`<app-icon-button
        icon="calendar"
        label=${text('reviewCalendar')}
        .count=${((!this.isArriving || this.hasDue) && this.today?.due) || 0}
        @click=${() => tell(this, 'calendar')}
      ></app-icon-button>
      ${this.challengeButton()}
    ${
      sharing.isHere
        ? html`<app-icon-button
            icon="share"
            label=${text('share')}
            @click=${() => tell(this, 'share')}
          ></app-icon-button>`
        : nothing
    }`
  }

  /** Exams leave the space to the name of the chosen content. The menu has challenges, too. */
  private challengeButton() {
    return EditionConfig.hasExamScore
      ? nothing
      : html`<app-icon-button
          icon="challenge"
          label=${text('challenge')}
          @click=${() => tell(this, 'challenge')}
        ></app-icon-button>`
  }

  protected override content() {
    const { results } = this
    return results ? this.searched(results) : this.tabs()
  }

  protected override announcement() {
    const found = this.results?.topics
    return found ? text('topicsFound', found.length) : nothing
  }

  private tabs() {
    const { shelves } = this
    if (!shelves.length) return html`<app-empty text=${text('noDataFound')}></app-empty>`
    const pictures = shelves.map(({ folder }) => lookOf(folder).picture)
    // Pictures and icons don't stand side by side.
    const arePictured = pictures.some(Boolean)
    return html`${this.extras?.above()}${this.pages(
      shelves.map((shelf, position) => ({
        label: shelf.folder.name,
        icon: icons[shelf.folder.type],
        picture: pictureAddress(
          pictures[position] || (arePictured && usualPictures[shelf.folder.type]) || '',
        ),
        content: shelf.topics || position === this.selected ? this.shelfPage(shelf) : nothing,
      })),
    )}`
  }

  private shelfPage(shelf: Shelf) {
    // The copy of the last visit appears before the learner is known. It has own topics only with an account.
    const isFromLastVisit = this.ariaBusy && shelf.topics
    if (isOwn(shelf.folder) && !isLoggedIn() && !isFromLastVisit) return needsAccount('folder')
    // Own topics may still be on their way too.
    if (this.isArriving && isOwn(shelf.folder) && !shelf.topics?.length) return this.nextStep(shelf)
    const isEmpty = isOwn(shelf.folder) && shelf.topics?.length === 0
    return html`${isEmpty ? nothing : this.nextStep(shelf)}
      <div class="shelf">
        ${this.extras?.before(shelf)}
        <app-topic-list tiles heading=${shelf.folder.name} .shelf=${shelf} ?admin=${this.admin}></app-topic-list>
        ${this.extras?.after(shelf)}
      </div>`
  }

  private nextStep(shelf: Shelf) {
    const { topics } = shelf
    if (this.isArriving && !(this.hasDue && this.today?.due)) {
      return html`<section class="arriving" role="status">
        ${
          network.isOnline
            ? html`<app-dots></app-dots>${text('loadingPersonalData')}`
            : text('progressWaitsForNetwork')
        }
      </section>`
    }
    const isSeen = this.isSeen(shelf)
    const offered = this.nextOf(shelf)
    const isKnown =
      this.isArriving ||
      (topics && 'next' in shelf && (!isSeen || offered !== undefined || this.isFilled))
    return html`<app-next-step
      .next=${offered}
      .today=${isKnown ? this.today : undefined}
      ?isSeen=${isSeen}
    ></app-next-step>`
  }

  /** Whether all questions of a tab were answered. */
  private isSeen(shelf: Shelf) {
    const { next, topics = [] } = shelf
    return 'next' in shelf && !next && topics.some(topic => standingIn(topic).levels > 0)
  }

  /** The next step in a tab. When all its questions were answered, it comes from another one. */
  nextOf(shelf: Shelf): Next | undefined {
    // As long as the progress isn't here, only what is due is known.
    if (this.isArriving) return undefined
    const elsewhere = () => this.onward ?? this.shelves.find(({ next }) => next)?.next
    return shelf.next ?? (this.isSeen(shelf) ? elsewhere() : undefined)
  }

  /** The tabs appear before their topics. */
  protected override waiting() {
    return this.shelves.length ? this.content() : super.waiting()
  }

  static override styles = [
    PagedView.styles,
    cardScreen,
    css`
      /* The name needs room in the header, and the menu leads to the challenges too. */
      @media (max-width: 350px) {
        [icon='challenge']:has(~ [icon='share']) {
          display: none;
        }
      }
      @media (max-width: 440px) {
        [icon='folder'] ~ [icon='challenge'] {
          display: none;
        }
      }
      @media (max-width: 374px) {
        [icon='folder'] ~ [icon='share'] {
          display: none;
        }
      }
      /* Usually the tabs are there so soon that a message would only flash. */
      .waiting {
        animation: appear var(--calm) 500ms both;
      }
      @keyframes appear {
        from {
          visibility: hidden;
          opacity: 0;
        }
      }
      .shelf {
        display: contents;
      }
      .offers {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-2);
        font-size: var(--text-s);
      }
      app-topic-list + .offers {
        display: none;
      }
      app-next-step[empty] {
        display: none;
      }
      /* On a wide screen, the next step stays beside the topics while these scroll. */
      @container (min-width: 62rem) {
        div.column {
          grid-template-columns: 20rem minmax(0, 1fr);
          gap: var(--column-gap);
          min-height: 100%;
        }
        app-next-step[empty] + .shelf,
        div.column > :only-child,
        div.column > :not(app-next-step, .arriving, .shelf) {
          grid-column: 1 / -1;
        }
        .shelf {
          display: flex;
          flex-direction: column;
          gap: var(--space-4);
        }
        app-topic-list {
          flex: 1;
        }
        .offers {
          display: none;
          gap: inherit;
        }
        app-topic-list + .offers {
          display: flex;
        }
        .offers > * {
          flex: 1;
        }
        app-next-step,
        .arriving {
          position: sticky;
          top: var(--space-4);
          min-height: 26rem;
          max-height: calc(100dvh - var(--header-height) - 2 * var(--space-4) - var(--safe-bottom));
        }
      }
      .arriving {
        display: grid;
        place-content: center;
        justify-items: center;
        gap: var(--space-2);
        min-height: 132px;
        padding: var(--space-4);
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
        color: var(--color-text-soft);
        text-align: center;
      }
    `,
  ]

  private searched(results: Shelf) {
    return html`<div class="page" data-shown>
      <app-topic-list class="column" .shelf=${results}></app-topic-list>
    </div>`
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-home': HomeView
  }
}
