/*
 * Ends a round of study with a page that shows the share of known cards as a ring around the
 * topic's picture, and the same numbers as a heading. The caller sets the counts and the two flags
 * as properties. From the flags the footer works out which way on gets the main button. A click
 * passes that way to `hide`, while going back passes no value.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Topic } from '../../../shared/records'
import { text } from '../../../shared/texts'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/signs/progress-ring'
import '../../widgets/topics/topic-picture'
import { useTone } from '../../widgets/topics/topic-picture'

/** How many cards the learner knew, and what to do next. Nothing if the learner goes back. */
@customElement('app-study-end')
export class StudyEnd extends Dialog<'study' | 'practice'> {
  /**
   * An object can't travel in an attribute, so it has to be set as a property. Without it the ring
   * stays empty and no tone is set.
   */
  @property({ attribute: false }) topic?: Topic
  @property({ type: Number }) known = 0
  @property({ type: Number }) total = 0
  /** Whether the same cards can be practised now. */
  @property({ type: Boolean }) hasPractice = false
  /** Whether no cards are left to study, so that to continue is to begin again. */
  @property({ type: Boolean }) isLast = false

  override heading = text('studyFinished')
  protected override look = 'page' as const
  protected override isText = true

  /**
   * Lit calls this before each render, so a topic that is set or replaced later brings its tone
   * along.
   */
  protected override willUpdate() {
    if (this.topic) useTone(this, this.topic)
  }

  protected override content() {
    const { known, topic, total } = this
    // With 7 of 20 cards known, the ring gets 35. The `|| 1` makes an empty round 0 instead of
    // NaN. The ring is hidden from screen readers because the heading gives the same numbers.
    return html`<section>
      <app-progress-ring aria-hidden="true" .value=${(known * 100) / (total || 1)}
        >${topic ? html`<app-topic-picture .topic=${topic}></app-topic-picture>` : nothing}</app-progress-ring
      >
      <h2>${text('knownOf', known, total)}</h2>
    </section>`
  }

  protected override footer() {
    // `as const` keeps the pair a tuple with a literal first item, which `hide` needs for its
    // type.
    const study = ['study', text('continueButton')] as const
    const practice = ['practice', text('practice')] as const
    const { hasPractice, isLast } = this
    // The first pair becomes the main button, the second the optional one beside it. If `isLast`
    // and `hasPractice` are both true, practice leads and study comes second. If only `isLast` is
    // true, `other` is false and study is the single way on.
    const [[way, label], other] =
      isLast && hasPractice ? [practice, study] : [study, hasPractice && practice]
    return html`<app-button look="secondary" @click=${() => this.hide()}>${text('back')}</app-button>
      ${
        other
          ? html`<app-button look="secondary" @click=${() => this.hide(other[0])}>${other[1]}</app-button>`
          : nothing
      }
      <app-button class="main" @click=${() => this.hide(way)}>${label}</app-button>`
  }

  /**
   * The dialog's own styles come first, so that the rules below win where both are equally
   * specific.
   */
  static override styles = [
    Dialog.styles,
    css`
      .content {
        display: flex;
        flex-direction: column;
      }
      section {
        display: grid;
        flex: 1 0 auto;
        place-content: center;
        justify-items: center;
        gap: var(--space-5);
        width: 100%;
        padding: var(--space-5) var(--space-4);
        border-radius: var(--radius-l);
        background: linear-gradient(var(--subject-deep), var(--subject-soft) 70%);
      }
      .content h2 {
        flex: none;
        padding: 0;
        font-size: var(--text-2xl);
        line-height: var(--line-tight);
        text-align: center;
        text-wrap: balance;
      }
      app-progress-ring {
        --progress-color: var(--subject);
        border-radius: 50%;
        background: var(--color-surface);
        font-size: min(48px, 12vw, 9dvh);
      }
      app-topic-picture {
        font-size: 2.2em;
      }
      .main {
        flex-basis: 100%;
      }
      /* With large text on a small phone, the buttons take half of the height. */
      @container (max-width: 14rem) {
        section {
          gap: var(--space-3);
          padding-block: var(--space-3);
        }
        app-progress-ring {
          font-size: 5dvh;
        }
      }
      @media (max-height: 30rem) and (orientation: landscape) {
        section {
          grid-auto-flow: column;
          align-items: center;
          padding-block: var(--space-3);
        }
        app-progress-ring {
          font-size: 8dvh;
        }
        .main {
          flex-basis: 6rem;
        }
      }
    `,
  ]
}

/**
 * For type checking only: the key must equal the tag name in the decorator.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-study-end': StudyEnd
  }
}
