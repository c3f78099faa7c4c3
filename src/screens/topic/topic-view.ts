/*
 * Draws the page of one topic from properties that are set from outside, and reports each tap with
 * `tell` instead of acting on it. `content`, `actions` and `footer` read the same properties, so
 * the picker, the list and the buttons agree after each change. `bucket` says which questions
 * `ids` holds, and `cards` may know only some of them. Lit compares properties by identity, so
 * lists, maps and sets must be replaced, not changed in place, or nothing is drawn again.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Bucket, BucketCounts } from '../../../shared/learning/buckets'
import { isPassage } from '../../../shared/learning/cards'
import { isJudged, isPlayable } from '../../../shared/questions/parts/playable'
import { isComplete } from '../../../shared/questions/parts/sides'
import type { Card, Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { counted, text } from '../../../shared/texts'
import { cardScreen, View } from '../../frame/view'
import '../../widgets/topics/bucket-picker'
import '../../widgets/topics/topic-facts'
import type { BucketPicker } from '../../widgets/topics/bucket-picker'
import '../../widgets/controls/button'
import '../../widgets/controls/icon-button'
import '../../widgets/layout/message'
import { tell } from '../../widgets/tell'
import './question-list'
import type { QuestionList } from './question-list'

/**
 * Keys of texts, not the texts themselves: they are looked up while drawing, so that a change of
 * language takes effect. `as const` keeps them literal for `text`.
 */
const titles = {
  all: 'allQuestions',
  wrong: 'boxIncorrectHint',
  once: 'boxOneHint',
  twice: 'boxTwoHint',
  passed: 'boxThreeHint',
  bookmarks: 'bookmarkedQuestionsHint',
  ignored: 'ignoredQuestions',
} as const

/**
 * There is no entry for `all`: `nothingHere` has to deal with that bucket before it looks here.
 */
const empty = {
  wrong: 'emptyWrong',
  once: 'emptyOnce',
  twice: 'emptyTwice',
  passed: 'emptyPassed',
  bookmarks: 'emptyBookmarks',
  ignored: 'emptyIgnored',
} as const

/** A topic with its buckets, and the questions of the selected one. */
@customElement('app-topic')
export class TopicView extends View {
  /**
   * `declare` emits no field; this only lists the events for the compiler. `bucket` and `back`,
   * which are told below too, come from the joined types.
   */
  declare readonly tells: View['tells'] &
    BucketPicker['tells'] &
    QuestionList['tells'] &
    Record<
      'start' | 'study' | 'theory' | 'options' | 'edit' | 'add-card' | 'upload' | 'download',
      undefined
    >

  /**
   * Undefined until it is set. That is treated like zero, so neither the picker for `all` nor the
   * button for ignored questions appears.
   */
  @property({ attribute: false }) counts?: BucketCounts
  @property() bucket: Bucket = 'all'
  /** The questions in the selected bucket. */
  @property({ attribute: false }) ids: readonly Id[] = []
  /**
   * A missing key and an undefined value mean the same here: `content` and `has` pass over such a
   * card.
   */
  @property({ attribute: false }) cards: ReadonlyMap<Id, Card | undefined> = new Map()
  @property({ attribute: false }) bookmarks: ReadonlySet<Id> = new Set()
  @property({ type: Boolean }) hasTheory = false
  /** Whether the learner created the topic. */
  @property({ type: Boolean }) isMine = false
  /** Whether the topic has content that was not uploaded yet. */
  @property({ type: Boolean }) isLocal = false

  /** The learner's topic, if it waits for approval or was rejected. */
  @property({ attribute: false }) offered?: Topic

  /** Whether the questions count towards the exam score. */
  @property({ type: Boolean }) isTest = false
  /** Whether the topic has sounds and pictures to download. */
  @property({ type: Boolean }) hasDownload = false

  /** The buttons to edit an own topic leave no room for the bell. */
  protected override willUpdate() {
    // Lit calls `willUpdate` before it renders, so the bell is already right in the same drawing
    // when `isMine` changes.
    this.hasBell = !this.isMine
  }

  /**
   * Only the owner gets the buttons to add and edit; the options are there for everyone.
   */
  protected override actions() {
    return html`${
      this.isMine
        ? html`<app-icon-button icon="add" label=${text('addCard')} @click=${() => tell(this, 'add-card')}></app-icon-button>
            <app-icon-button icon="edit" label=${text('edit')} @click=${() => tell(this, 'edit')}></app-icon-button>`
        : nothing
    }<app-icon-button icon="options" label=${text('setting')} @click=${() => tell(this, 'options')}></app-icon-button>`
  }

  /**
   * In `all`, the picker needs at least two counted questions and a judged one among the loaded
   * cards. In any other bucket it stays even if the counts are zero, so that the learner can still
   * switch.
   */
  protected override content() {
    const { bucket, counts, ids } = this
    // Cards that no game can ask aren't sorted into buckets.
    const isSorted = bucket !== 'all' || ((counts?.all ?? 0) > 1 && this.has(isJudged))
    // Returning an empty list for an undefined card drops it: of `[a, undefined, b]`, `[a, b]`
    // remains.
    const cards = [...this.cards.values()].flatMap(card => card ?? [])
    // The check of the length is needed because `every` is true for an empty list, which would
    // make a topic without loaded cards look like one of passages. A single other card makes this
    // false.
    const isOfPassages = cards.length > 0 && cards.every(isPassage)
    return html`${this.offered ? html`<app-topic-facts .topic=${this.offered}></app-topic-facts>` : nothing}
      ${this.isLocal ? this.upload() : nothing}
      ${this.hasDownload ? this.download() : nothing}
      ${isSorted ? html`<app-bucket-picker .counts=${counts} .selected=${bucket} ?of-passages=${isOfPassages}></app-bucket-picker>` : nothing}
      ${
        ids.length
          ? html`<h2>${text(isOfPassages && bucket === 'all' ? 'textsByAnswers' : titles[bucket])}</h2>
            <app-question-list
              .ids=${ids}
              .cards=${this.cards}
              .bookmarks=${this.bookmarks}
              ?secret=${this.isTest}
            ></app-question-list>`
          : this.nothingHere()
      }
      ${bucket !== 'ignored' && counts?.ignored ? this.ignored(counts.ignored) : nothing}`
  }

  /**
   * Tells the same event as the button in `nothingHere`, so the switch is left to whoever listens.
   * `content` leaves this out when the count is zero or the ignored questions are already shown.
   */
  private ignored(count: number) {
    return html`<app-button
      class="ignored"
      look="plain"
      icon="hide"
      @click=${() => tell(this, 'bucket', 'ignored')}
      >${counted(text('ignoredQuestions'), count)}</app-button
    >`
  }

  /**
   * The tap is only told. The section stays until `isLocal` is set to false from outside.
   */
  private upload() {
    return html`<section class="upload">
      <p>${text('confirmSynchronize')}</p>
      <app-button look="secondary" icon="upload" @click=${() => tell(this, 'upload')}>${text('synchronize')}</app-button>
    </section>`
  }

  private download() {
    return html`<section class="upload">
      <p>${text('downloadMediaHint')}</p>
      <app-button look="secondary" icon="download" @click=${() => tell(this, 'download')}>${text('downloadMedia')}</app-button>
    </section>`
  }

  /**
   * The order of the checks matters, as each message relies on the earlier cases being ruled out.
   */
  private nothingHere() {
    // An empty bucket doesn't mean an empty topic, so this leads back to all questions. It also
    // narrows the type to the keys that `empty` has.
    if (this.bucket !== 'all') {
      return html`<app-empty icon="cards" .text=${text(empty[this.bucket])}>
        <app-button look="secondary" @click=${() => tell(this, 'bucket', 'all')}>${text('allQuestions')}</app-button>
      </app-empty>`
    }
    // With 5 ignored questions and no others, `ids` is empty although the topic has cards. Without
    // this step, the owner would read that there are none yet.
    if (this.counts?.ignored) {
      return html`<app-empty icon="hide" .text=${text('allIgnored')}></app-empty>`
    }
    // Only owners can fill the topic, so others are offered the way back.
    return this.isMine
      ? html`<app-empty icon="cards" .text=${text('noCardsYet')}>
          <app-button icon="add" @click=${() => tell(this, 'add-card')}>${text('addCard')}</app-button>
        </app-empty>`
      : html`<app-empty icon="cards" .text=${text('noData')}>
          <app-button look="secondary" icon="back" @click=${() => tell(this, 'back')}>${text('back')}</app-button>
        </app-empty>`
  }

  /** Whether any of the first questions passes the test. They are loaded before the list is shown. */
  private has(test: (card: Card) => boolean) {
    // With ids 1, 2 and 3 of which only 1 and 2 are loaded, 3 can't make this true. It is false
    // for an empty list.
    return this.ids.some(id => {
      const card = this.cards.get(id)
      return card !== undefined && test(card)
    })
  }

  /**
   * The ways to learn depend on the questions of the selected bucket, so they can differ from one
   * bucket to the next. Theory doesn't need any cards.
   */
  protected override footer() {
    if (this.bucket === 'ignored') return nothing
    const canStudy = this.has(isComplete)
    const canStart = this.has(isPlayable)
    // Returns before the wrapper is made, so that no empty row is left.
    if (!this.hasTheory && !canStudy) return nothing
    return html`<div class="ways">
      ${
        this.hasTheory
          ? html`<app-icon-button caption icon="book" label=${text('theory')} @click=${() => tell(this, 'theory')}></app-icon-button>`
          : nothing
      }
      ${
        canStudy
          ? html`<app-icon-button caption icon="cards" label=${text('study')} @click=${() => tell(this, 'study')}></app-icon-button>`
          : nothing
      }
      ${
        canStart
          ? html`<app-button @click=${() => tell(this, 'start')}>${text('start')}</app-button>`
          : nothing
      }
    </div>`
  }

  /**
   * Later styles win over earlier ones of equal weight, so the rules of this view come last.
   */
  static override styles = [
    View.styles,
    cardScreen,
    css`
      /* All in one row, where there is room. */
      @container (min-width: 44rem) {
        app-bucket-picker {
          --least-share: 14%;
        }
      }
      h2 {
        margin-block: var(--space-5) var(--space-3);
        font-size: var(--text-m);
        line-height: var(--line-tight);
        text-wrap: balance;
      }
      h2:first-child {
        margin-top: 0;
      }
      .ignored {
        display: block;
        margin-top: var(--space-4);
      }
      .upload {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        gap: var(--space-3);
        margin-bottom: var(--space-4);
        padding: var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-theme-soft);
      }
      .upload p {
        flex: 1 1 12rem;
        margin: 0;
      }
      .ways {
        display: flex;
        flex-wrap: wrap;
        justify-content: space-evenly;
        gap: var(--space-1);
        max-width: var(--page-width);
        margin: 0 auto;
      }
      .ways app-icon-button {
        flex: none;
        min-width: var(--touch);
      }
      .ways app-icon-button:only-child {
        margin: auto;
      }
      .ways app-button:last-child {
        flex: 1;
      }
    `,
  ]
}

/**
 * Lets the compiler know the class behind the tag, for example in `querySelector('app-topic')`. It
 * adds no code.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-topic': TopicView
  }
}
