/*
 * Frames a text with its facts above and the learner's actions below, while the text and the work
 * come in through slots. The first render needs only the card. The topic and its rating follow
 * from `load`, and the number of comments from a watcher; each is reactive state, so its arrival
 * renders the element again. A vote replaces the same rating that `load` has set. The card is read
 * once for loading and watching, so an element should keep the card it starts with.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { wordsIn } from '../../../../shared/basics/find-words'
import { plainText } from '../../../../shared/basics/plain-text'
import { isAdmin } from '../../../../shared/people/users'
import type { Card, ItemInfo, Topic } from '../../../../shared/records'
import { TalkType } from '../../../../shared/records/codes'
import type { Id } from '../../../../shared/records/fields'
import { amount, text } from '../../../../shared/texts'
import { ensureAccount, panels } from '../../../core/panels'
import { currentUser, perSession } from '../../../core/session'
import { attempt, ui } from '../../../core/ui'
import { findTask, loadRatings, rateTask } from '../../../data/content/tasks'
import { watchCommentCount } from '../../../data/people/comment-counts'
import { showAlert } from '../../../widgets/dialogs/alert'
import '../../../widgets/controls/button'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/controls/icon-button'
import '../../../widgets/controls/stars'
import type { Stars } from '../../../widgets/controls/stars'
import '../../../widgets/media/markup'
import { tell } from '../../../widgets/tell'
import { whileConnected } from '../../../widgets/while-connected'
import { asked, fillsHeight, fitted } from '../../parts/card-look'
import { LookTime } from '../../parts/look-time'

/** Prevents repeated votes; it is reset when the app is closed. */
const rated = perSession(() => new Set<Id>())

/**
 * A text for speaking or writing, with its author, rating and comments. The slot `work` is for what the
 * learner does with it, and `send` for a button beside the one to continue. Set `style=${longestWordOf([text])}`. Fires
 * `done` when the learner continues.
 */
@customElement('app-task')
export class TaskView extends LitElement {
  /**
   * Exists only for the type checker, as `declare` creates no field at run time.
   */
  declare readonly tells: { done: undefined }

  @property({ attribute: false }) card!: Card
  /** Set in the review after a game: there is nothing to do then. */
  @property({ type: Boolean }) answered = false
  /** Set while the learner works: then only the beginning of the text is seen, and the rest is scrolled. */
  @property({ type: Boolean, reflect: true }) busy = false

  @state() private topic?: Topic
  @state() private rating?: ItemInfo
  @state() private comments = 0

  /**
   * Holds back the button to continue until `isOver` is true.
   */
  private readonly look = new LookTime(this)

  constructor() {
    super()
    whileConnected(this, signal => {
      // Hides the imported `tell` inside this callback. `goOn` uses the imported one.
      const tell = (count: number) => {
        this.comments = count
      }
      // Reads the card at once, so `card` must be set before the element is connected.
      watchCommentCount(this.card.id!, tell, signal)
    })
  }

  protected override render() {
    const { answered, comments, rating, topic } = this
    // Stays undefined until the topic is there, so that "anonymous" doesn't flash up while
    // loading. An empty name falls through to the user id of the card, and then to "anonymous".
    const author = topic && (topic.userName || this.card.userId || text('anonymous'))
    // Counts in the plain text, so that markup doesn't add words.
    const words = wordsIn(plainText(this.card.frontText)).length
    const count = rating?.ratingNum ?? 0
    // The button to vote is disabled without a topic, which is what allows `vote` to use
    // `this.topic!`. A count of 0 is left out instead of shown as "(0)".
    return html`<div class="about">
        <span><b>${words} ${text('wordsLabel')}</b> ${author ? html`${text('byLabel')} <b>${author}</b>` : nothing}</span>
        <button ?disabled=${!topic} aria-label=${text('vote')} @click=${this.vote}>
          <app-stars .value=${rating?.rating ?? 0}></app-stars> ${count ? html`(${amount(count)})` : nothing}
        </button>
      </div>
      ${topic?.description ? html`<app-markup class="description" .text=${topic.description}></app-markup>` : nothing}
      <div class="front"><slot></slot></div>
      ${
        answered
          ? nothing
          : html`<div class="ways">
              <slot name="work"></slot>
              <div class="last">
                <app-icon-button
                  icon="comment"
                  label=${text('comment')}
                  .count=${comments}
                  @click=${this.openComments}
                ></app-icon-button>
                <slot name="send"></slot>
                <app-button look="secondary" ?disabled=${!this.look.isOver} @click=${this.goOn}>${text('continueButton')}</app-button>
              </div>
            </div>`
      }`
  }

  protected override firstUpdated() {
    // A failure is only logged, because the text can be used without these facts. If the topic
    // can't be found, voting stays disabled.
    this.load().catch(console.warn)
  }

  private async load() {
    const topic = await findTask(this.card.topicId!)
    if (!topic) return
    // Set before the ratings are awaited, so that author and description appear early. They also
    // stay if the ratings fail; the stars then show 0.
    this.topic = topic
    this.rating = (await loadRatings([topic])).get(topic.id!)
  }

  private openComments() {
    panels.discussion(this.card.id!, TalkType.item)
  }

  private goOn() {
    tell(this, 'done')
    // `begin` is static and doesn't depend on this element, which a listener to `done` may have
    // removed by now.
    LookTime.begin()
  }

  /**
   * Goes from the cheapest check to the dialog, so that nobody picks stars in vain: first whether
   * this topic was rated already, then the account, then the stars.
   */
  private async vote() {
    // This is the id of the topic, not of the card, so a vote counts for all cards of the topic.
    // It is kept in a constant, as the steps below wait for the learner.
    const id = this.topic!.id!
    if (rated().has(id)) return ui.toast(text('alreadyRated'))
    if (!(await ensureAccount())) return
    // 0 means that no stars were picked. The dialog only reports its button, so the choice reaches
    // this variable through the `change` handler.
    let stars = 0
    const answer = await showAlert({
      title: text('vote'),
      text: html`<app-stars editable style="display: grid" @change=${(event: Event) => {
        stars = (event.target as Stars).value
      }}></app-stars>`,
      buttons: [text('submit')],
    })
    // 0 is the index of the submit button. Any other result, or submitting without stars, ends
    // without a vote.
    if (answer !== 0 || stars === 0) return
    await attempt(async () => {
      this.rating = await rateTask(id, stars)
      // Remembered only after `rateTask` has succeeded, so a failed vote can be repeated. Admins
      // are never remembered and can vote again.
      if (!isAdmin(currentUser())) rated().add(id)
      ui.toast(text('thanksForRating'))
    })
  }

  /**
   * The rules for `:host([busy])` need the attribute, which is why `busy` is reflected. In
   * `.front`, 4.8em is three lines at a line height of 1.6. The first media query also matches a
   * screen that is wide but lower than 40rem, so the laptop rules name `:host([busy]) .front`
   * again: they need the same weight and the later position to lift the limit on the height.
   */
  static override styles = [
    controls,
    asked,
    fillsHeight,
    css`
      :host {
        gap: var(--space-3);
      }
      .about {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        justify-content: space-between;
        gap: 0 var(--space-3);
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      .about button {
        display: flex;
        align-items: center;
        gap: var(--space-1);
        min-height: var(--touch);
      }
      b {
        font-weight: var(--weight-bold);
      }
      .description {
        color: var(--color-text-soft);
      }
      .front {
        display: grid;
        flex: 1 0 auto;
        align-content: start;
        gap: var(--space-4);
        font-size: ${fitted('max(1rem, 0.7 * var(--question-size))')};
        font-weight: 400;
        line-height: 1.6;
        text-align: start;
        text-wrap: wrap;
      }
      /* Stays on the screen while a long text is scrolled. */
      .ways {
        position: sticky;
        bottom: 0;
        display: flex;
        flex: var(--work-grow, 0) 0 auto;
        flex-direction: column;
        gap: var(--space-2);
        margin-bottom: calc(-1 * var(--space-4));
        padding-bottom: calc(var(--space-3) + var(--safe-bottom));
        background: var(--color-page);
      }
      ::slotted([slot='work']) {
        flex: 1 0 auto;
      }
      .last {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        gap: var(--space-2);
        color: var(--color-action);
      }
      .last app-button,
      ::slotted([slot='send']) {
        flex: 1 0 6rem;
      }
      @media not all and (min-width: 44rem) and (min-height: 40rem) {
        :host([busy]) :is(.about, .description) {
          display: none;
        }
        :host([busy]) .front {
          flex: none;
          /* At least three lines, and more where the sheet keeps five. */
          max-height: max(4.8em + 2 * var(--space-4), var(--question-height, 0px) - 18rem);
          overflow: auto;
          overscroll-behavior: contain;
          touch-action: pan-y pinch-zoom;
        }
      }
      /* On a laptop, the text stands beside what the learner does, and scrolls by itself. */
      @media (min-width: 62rem) {
        :host {
          display: grid;
          flex: none;
          grid-template: auto auto minmax(0, 1fr) / repeat(2, minmax(0, 1fr));
          gap: 0 var(--column-gap);
          box-sizing: border-box;
          height: calc(var(--question-height) - 2 * var(--space-4));
        }
        .about,
        .description {
          grid-column: 1 / -1;
        }
        .front,
        :host([busy]) .front {
          grid-area: 3 / 1;
          max-height: none;
          overflow: auto;
          overscroll-behavior: contain;
        }
        .ways {
          position: static;
          grid-area: 3 / 2;
          margin: 0;
          padding: 0;
        }
      }
      /* On a phone in landscape, the text needs the height. One that stands may be as low with its keyboard open. */
      @media (max-height: 30rem) and (min-width: 34rem) {
        .ways {
          flex: none;
          flex-direction: row;
          align-items: center;
        }
        ::slotted([slot='work']),
        .last {
          flex: 1;
        }
      }
    `,
  ]
}

/**
 * Lets TypeScript know the class behind the tag, so that `document.createElement('app-task')` has
 * the type `TaskView`.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-task': TaskView
  }
}
