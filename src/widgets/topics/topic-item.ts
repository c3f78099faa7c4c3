/*
 * Draws one topic of a list from the topic object alone: its picture, a main button with the name,
 * and an end button or icon, plus a bar, facts and action buttons where they apply. Before each
 * drawing, `willUpdate` derives the colours and the `pile` attribute, which the styles then use.
 * `render` decides whether the topic has progress to show and hands that decision to its helpers.
 * Taps leave the element as events carrying the topic, either directly through `tellTap` or
 * through `tellIfReleased`, which may answer with a message instead.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { formatDate } from '../../../shared/basics/day'
import { EditionConfig } from '../../../shared/editions/config'
import {
  countCards,
  hasLevels,
  hasPractice,
  isLesson,
  isOwn,
  isRated,
  isRejected,
  isReleased,
  isTask,
  isWaiting,
  standingIn,
} from '../../../shared/learning/topics'
import type { ItemInfo, Topic } from '../../../shared/records'
import { ChildType, SourceCode, TopicStatus } from '../../../shared/records/codes'
import { labelled, outOf, text } from '../../../shared/texts'
import { sounds } from '../../device/sounds'
import '../controls/button'
import { controls, wholeRow } from '../controls/controls'
import { fitWords, longestWord } from '../layout/fit-words'
import '../signs/icons'
import '../signs/progress-bar'
import { toast } from '../dialogs/toast'
import { tell } from '../tell'
import { nameLanguage } from './name-language'
import './topic-picture'
import { useTone } from './topic-picture'

/**
 * A topic in a list, as a row or, with `tile`, in a grid. Fires `practice-topic`, `about-topic`,
 * `topic-tips`, `approve-topic` and `reject-topic` with the topic. For topics that aren't published yet, a
 * tap only shows a message.
 */
@customElement('app-topic-item')
export class TopicItem extends LitElement {
  /**
   * Exists for the type checker only, since `declare` creates no field at run time. `tellTap`
   * takes its permitted names from these keys, so a new event has to be added here before it can
   * be sent that way.
   */
  declare readonly tells: Record<
    'practice-topic' | 'about-topic' | 'topic-tips' | 'approve-topic' | 'reject-topic',
    Topic
  >

  /**
   * Lit compares this by identity. A topic that is changed in place neither redraws the item nor
   * reaches `willUpdate` as a change, so a new object or an explicit update request is needed.
   */
  @property({ attribute: false }) topic?: Topic
  /** The topic's rating by other learners. */
  @property({ attribute: false }) rating?: ItemInfo
  /** The path of the topic, for lists with topics from several folders. */
  @property() path = ''
  /** Whether there is a page of exam advice. */
  @property({ type: Boolean }) tips = false
  /** Whether the learner may approve texts by others. */
  @property({ type: Boolean }) admin = false
  /**
   * Reflected as an attribute because the styles choose the grid layout with `:host([tile])`.
   * `pile` is reflected for the same reason, but only changes the look together with `tile`.
   */
  @property({ type: Boolean, reflect: true }) tile = false
  /** Whether a tap opens a list, instead of a game. */
  @property({ type: Boolean, reflect: true }) protected pile = false

  /**
   * Runs before `render`, so setting `pile` here still belongs to the same update and doesn't
   * cause a second one. A topic whose `childTopics` are empty still counts as a pile if its
   * `childType` says that it holds topics. When the topic is taken away, the former colours and
   * `pile` stay, while `render` draws nothing.
   */
  protected override willUpdate(changed: PropertyValues<this>) {
    const { topic } = this
    if (!changed.has('topic') || !topic) return
    useTone(this, topic)
    this.pile = topic.childTopics.length > 0 || topic.childType === ChildType.topics
  }

  /**
   * `hasProgress` shapes the whole row: with it there is an amount, without it there are facts,
   * and waiting or rejected topics get the facts in either case. A task without child topics, for
   * instance, has none, so it shows facts but neither amount nor bar. In editions without
   * `nestsContent`, a topic from `SourceCode.content` has progress only if its children are cards.
   * The release date is compared with the clock only while drawing, so it stays until the next
   * update.
   */
  protected override render() {
    const { topic } = this
    if (!topic) return nothing
    const hasProgress =
      (!isTask(topic) || topic.childTopics.length > 0) &&
      !isLesson(topic) &&
      (EditionConfig.nestsContent ||
        topic.childType === ChildType.cards ||
        topic.database !== SourceCode.content)
    // Without levels there is nothing to measure: the topic may still show its number of
    // questions, but gets no bar and no crown, whatever `percent` is. With 10 levels and 100
    // percent it gets both. The bar is hidden from screen readers if the edition shows levels,
    // because `amountOf` already says them in words; otherwise `nothing` leaves the attribute out.
    const { levels, percent } = standingIn(topic)
    const isMeasured = hasProgress && levels > 0
    return html`<div class="row">
        ${this.sign(topic, isMeasured && percent === 100)}
        <button class="main" @click=${() => this.practise(topic)}>
          ${this.path ? html`<small>${this.path}</small>` : nothing}
          <span class="name fits" lang=${nameLanguage(topic)} style=${longestWord(topic.name)}>${topic.name}</span>
          ${hasProgress ? amountOf(topic) : nothing}
        </button>
        ${this.end(topic, hasProgress)}
        ${isMeasured ? html`<app-progress-bar aria-hidden=${EditionConfig.showsLevels || nothing} .value=${percent}></app-progress-bar>` : nothing}
        ${hasProgress && !isWaiting(topic) && !isRejected(topic) ? nothing : this.facts(topic)}
      </div>
      ${
        topic.startTime > Date.now()
          ? html`<p class="release">${text('releaseDate', formatDate(topic.startTime))}</p>`
          : nothing
      }
      ${this.actions(topic)}`
  }

  /**
   * Picture and play sign are siblings in the row's grid. In a plain row both occupy the same
   * area, so the sign lies on the picture's lower corner, and `pointer-events: none` lets taps
   * through to what is under it. In a tile the sign moves to a place of its own. The crown depends
   * on the caller, which passes true only for measured topics at 100 percent.
   */
  protected sign(topic: Topic, isFinished: boolean) {
    return html`<app-topic-picture .topic=${topic} ?crowned=${isFinished}></app-topic-picture>${
      hasLevels(topic)
        ? html`<span class="play"><app-icon name="play" filled></app-icon></span>`
        : nothing
    }`
  }

  /** Additional buttons, unless a tap on the topic already shows everything. */
  protected end(topic: Topic, hasProgress: boolean): unknown {
    // The visible text is the same in every row, so the label adds the topic's name to tell the
    // buttons apart for screen readers. This button goes through `tellIfReleased`, also for tasks,
    // unlike the main button, and plays no sound.
    if (hasProgress && hasPractice(topic)) {
      return html`<button
        class="end about"
        aria-label=${labelled(text('seeAll'), topic.name)}
        @click=${() => this.tellIfReleased('about-topic', topic)}
      >
        ${text('seeAll')}
      </button>`
    }
    // Compares with `undefined`, so a `progress` of 0 counts as passed too. Topics with an amount
    // and rated topics keep the plain arrow, which the styles hide in tiles and in very narrow
    // rows.
    const isPassed = !hasProgress && topic.progress !== undefined && !isRated(topic)
    return html`<app-icon
      class="end ${isPassed ? 'passed' : 'next'}"
      name=${isPassed ? 'right' : 'next'}
    ></app-icon>`
  }

  /** What a topic without progress contains, or whether others may have it. Home rarely shows any, so this is loaded when needed. */
  private facts(topic: Topic) {
    // The import isn't awaited: the template is returned at once, and the browser upgrades the
    // element as soon as the module has defined it. Calling this at each drawing is cheap, since a
    // module that has loaded isn't loaded again.
    void import('./topic-facts')
    return html`<app-topic-facts .topic=${topic} .rating=${this.rating}></app-topic-facts>`
  }

  /**
   * Returns nothing rather than an empty box, whose top margin would leave a gap. Approving needs
   * all three conditions: a task, an administrator and the status `waiting`. Tips and approval are
   * independent, so both groups can appear side by side. The buttons use `tellTap`, because the
   * release check would replace the event with a message for a topic that isn't out yet.
   */
  private actions(topic: Topic) {
    const mayApprove = isTask(topic) && this.admin && topic.status === TopicStatus.waiting
    if (!this.tips && !mayApprove) return nothing
    return html`<div class="actions">
      ${
        this.tips
          ? html`<app-button look="secondary" icon="hint" @click=${() => this.tellTap('topic-tips', topic)}
              >${text('tipsAndTricks')}</app-button
            >`
          : nothing
      }
      ${
        mayApprove
          ? html`<app-button icon="check" @click=${() => this.tellTap('approve-topic', topic)}
              >${text('accept')}</app-button
            ><app-button look="secondary" @click=${() => this.tellTap('reject-topic', topic)}
              >${text('reject')}</app-button
            >`
          : nothing
      }
    </div>`
  }

  /**
   * Speaking and writing tasks can be opened before they are published, so that administrators can
   * read them.
   */
  private practise(topic: Topic) {
    // Tasks leave here, before the release check. `tellTap` plays the click itself, so the sound
    // below must stay after this return or tasks would click twice.
    if (isTask(topic)) return this.tellTap('practice-topic', topic)
    sounds.play('SFX_Click.wav')
    this.tellIfReleased('practice-topic', topic)
  }

  /**
   * Sends the event whatever the topic's state is. Callers that need the release check have to use
   * `tellIfReleased`, which in turn leaves the sound to them.
   */
  private tellTap(name: keyof TopicItem['tells'], topic: Topic) {
    sounds.play('SFX_Click.wav')
    tell(this, name, topic)
  }

  /**
   * Sends the event or shows a message, never both. The status is looked at before the date: a
   * waiting topic with a start next week is reported as in progress, and only other topics are
   * told their release day.
   */
  private tellIfReleased(name: 'practice-topic' | 'about-topic', topic: Topic) {
    if (isReleased(topic)) return tell(this, name, topic)
    const isInProgress = topic.status === TopicStatus.waiting
    toast(
      isInProgress
        ? text('contentInProgressLater')
        : text('lessonReleasedOn', formatDate(topic.startTime)),
    )
  }

  static override styles = [
    controls,
    wholeRow,
    fitWords,
    css`
      :host {
        position: relative;
        display: block;
        container-type: inline-size;
        padding: var(--space-3);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
        --progress-color: var(--subject);
      }
      /* Screens hide the progress while it isn't known. */
      app-progress-bar,
      .amount {
        visibility: var(--standing, visible);
      }
      .row {
        display: grid;
        grid-template: auto auto / auto minmax(0, 1fr) auto;
        align-items: center;
        column-gap: var(--space-3);
        min-height: var(--touch);
      }
      app-topic-picture {
        box-sizing: content-box;
        grid-area: 1 / 1 / span 2;
        padding: 8px;
        border-radius: var(--radius-m);
        background: var(--subject-soft);
        font-size: 40px;
        --letter-back: none;
      }
      /* Tells topics that start a game at once from folders. */
      .play {
        position: relative;
        display: grid;
        grid-area: 1 / 1 / span 2;
        place-self: end;
        place-items: center;
        width: 24px;
        height: 24px;
        margin: 0 -4px -4px 0;
        border-radius: 50%;
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
        color: var(--color-action);
        pointer-events: none;
      }
      .play app-icon {
        width: 12px;
        height: 12px;
      }
      .main {
        display: grid;
        gap: 2px;
        min-width: 0;
      }
      /* With nothing below it, the text is in the middle. */
      .row:not(:has(app-progress-bar, app-topic-facts)) .main,
      .row:not(:has(app-progress-bar)) .end {
        grid-row: span 2;
      }
      .name {
        --largest: 1em;
        font-weight: var(--weight-bold);
        line-height: 1.3;
        overflow-wrap: anywhere;
      }
      .name,
      small {
        text-align: left;
        unicode-bidi: plaintext;
      }
      small {
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-variant-numeric: tabular-nums;
        line-height: 1.4;
      }
      app-progress-bar {
        grid-column: 2 / -1;
        padding-top: var(--space-2);
      }
      app-topic-facts {
        grid-column: 2;
      }
      .end {
        grid-column: 3;
      }
      .next {
        color: var(--color-control);
      }
      :host([tile]) {
        display: grid;
        align-content: stretch;
        background: var(--subject-soft);
        box-shadow: none;
        --color-sunken: var(--color-surface);
      }
      /* The edge of what lies below the first card. */
      :host([tile][pile]) {
        margin-bottom: 6px;
        box-shadow: 0 6px 0 var(--subject-deep);
      }
      :host([tile]) .row {
        grid-template: auto 1fr auto / auto minmax(0, 1fr) auto;
        align-items: start;
        gap: var(--space-2) 0;
      }
      :host([tile]) app-topic-picture {
        grid-area: 1 / 1;
        padding: 0;
        font-size: clamp(64px, 46cqi, var(--largest-picture, 84px));
        --letter-back: var(--subject-deep);
      }
      :host([tile]) .play {
        grid-area: 3 / 3;
        width: var(--touch);
        height: var(--touch);
        margin: 0 0 0 var(--space-3);
      }
      :host([tile]) .play app-icon {
        width: 20px;
        height: 20px;
      }
      :host([tile]) :is(.main, app-topic-facts) {
        grid-column: 1 / -1;
        grid-row: auto;
        padding: 0;
      }
      :host([tile]) .main {
        grid-row: 2;
        align-self: end;
      }
      :host([tile]) app-progress-bar {
        grid-area: 3 / 1 / auto / span 2;
        align-self: center;
        padding: 0;
      }
      :host([tile]) .row:not(:has(.play)) app-progress-bar {
        grid-column-end: -1;
      }
      :host([tile]) .end {
        grid-area: 1 / 2 / auto / -1;
        justify-self: end;
      }
      /* Longer translations need two lines beside the picture. */
      :host([tile]) .about {
        padding-left: 0;
        line-height: 1.3;
        text-align: end;
        white-space: normal;
      }
      :host([tile]) .next {
        display: none;
      }
      /* With large text, the name needs the whole width, and there is one tile in a row. */
      @container (width < 14rem) {
        .next {
          display: none;
        }
        :host(:not([tile])) .about {
          grid-column: 2;
          justify-self: start;
          margin-left: calc(-1 * var(--space-2));
        }
        :host(:not([tile])) :is(app-topic-picture, .play) {
          grid-row: 1 / span 3;
        }
      }
      /* Then there is no room beside the picture. */
      @container (width < 10rem) {
        :host(:not([tile])) app-topic-picture {
          grid-row: 1;
          justify-self: start;
        }
        :host(:not([tile])) .play {
          display: none;
        }
        :host(:not([tile])) :is(.main, .about, app-progress-bar, app-topic-facts) {
          grid-column: 1 / -1;
          grid-row: auto;
        }
      }
      /* A single tile in a row of a phone. */
      @media (max-width: 43.99rem), (max-width: 61.99rem) and (max-height: 39.99rem) {
        @container (width > 280px) and (width > 14rem) {
          :host([tile]) .row {
            grid-template: auto auto / auto minmax(0, 1fr) auto;
            align-items: center;
            column-gap: var(--space-3);
          }
          :host([tile]) app-topic-picture {
            grid-area: 1 / 1 / span 2;
          }
          :host([tile]) :is(.main, app-topic-facts) {
            grid-column: 2 / -1;
          }
          :host([tile]) .main {
            grid-row: 1;
          }
          :host([tile]) app-progress-bar {
            grid-area: 2 / 2;
          }
          :host([tile]) .play {
            grid-area: 2 / 3;
            margin: 0;
          }
          :host([tile]) .end {
            grid-area: auto / 2 / auto / -1;
            justify-self: start;
          }
        }
      }
      .passed {
        color: var(--color-right);
      }
      .about {
        position: relative;
        z-index: 1;
        min-width: var(--touch);
        min-height: var(--touch);
        margin-right: calc(-1 * var(--space-2));
        padding: 0 var(--space-2);
        border-radius: var(--radius-s);
        color: var(--color-action);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
        white-space: nowrap;
      }
      .release {
        margin: var(--space-2) 0 0;
        color: var(--color-wrong-text);
        font-size: var(--text-s);
      }
      .actions {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-3);
        margin-top: var(--space-3);
      }
      .actions app-button {
        position: relative;
        z-index: 1;
      }
    `,
  ]
}

/**
 * Prefers levels if the edition shows them and the topic has some; otherwise it falls through to
 * the number of questions. The label replaces the short visible text for screen readers, and
 * `role="img"` makes them take the whole as one thing.
 */
function amountOf(topic: Topic) {
  const { levels, reached } = standingIn(topic)
  if (EditionConfig.showsLevels && levels) {
    return html`<small class="amount" role="img" aria-label=${text('levelsReached', levels, reached)}
      >${outOf(reached, levels)} ${text('levels')}</small
    >`
  }
  // With `||`, a stored number of 0 also falls back to counting, so 0 stored and 12 counted gives
  // 12. If both are 0, only the learner's own topic says so; others keep an empty element.
  const count = topic.allCardNum || countCards(topic)
  // The content of the vocabulary isn't loaded before it is opened.
  return html`<small class="amount">${count || isOwn(topic) ? text('questionCount', count) : ''}</small>`
}

/**
 * Lets the type checker know which class `querySelector` and `createElement` return for this tag.
 * It has no effect at run time.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-topic-item': TopicItem
  }
}
