import { css, html, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { withPictures } from '../../../../shared/basics/media'
import { choice } from '../../../../shared/questions/kinds/choice'
import {
  judgePart,
  type Part,
  type PassageQuestion,
  type PassageResponse,
} from '../../../../shared/questions/kinds/passage'
import { spelling, type Written } from '../../../../shared/questions/kinds/spelling'
import type { Verdict } from '../../../../shared/questions/parts/question'
import { isShown } from '../../../../shared/questions/parts/sides'
import { text } from '../../../../shared/texts'
import { ui } from '../../../core/ui'
import '../../../widgets/controls/button'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/controls/icon-button'
import '../../../widgets/media/markup'
import { paper } from '../../parts/card-look'
import '../question-view'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'

/** Seconds to read the questions before the recording starts. */
const countdown = 20

/** A text with its questions below or beside it. The learner can enlarge either part to the full screen. */
@customElement('app-passage-question')
export class PassageQuestionView extends QuestionElement<PassageQuestion, PassageResponse> {
  override readonly scrolls = true

  @state() private shown: 'both' | 'text' | 'questions' = 'both'

  /** Set if the device can't read the text aloud, so that it has to be read. */
  @state() private isRead = false

  /** The position of the question that was answered last. */
  private last = 0

  override get seenPart() {
    return this.renderRoot.querySelectorAll('section')[this.last] ?? this
  }

  private get given(): PassageResponse {
    return this.response ?? { parts: [] }
  }

  protected override render() {
    const { answered, isRead, question, shown } = this
    const { front, parts } = question
    // Without visible text there is no need to split the screen.
    const isSplit = front.text !== '' && parts.length > 1 && (isRead || !front.isHeard)
    return html`<div class="panes ${isSplit ? `split ${shown}` : ''}">
        <div class="top">
          ${
            isShown(front) || front.sound
              ? html`<app-side class="paper" zoom tabindex=${isSplit ? 0 : nothing} .side=${front} .rest=${answered || isRead ? undefined : ''} ?answered=${answered} .countdown=${answered ? 0 : countdown} @unheard=${this.read}></app-side>`
              : nothing
          }
          ${isSplit ? this.divider() : nothing}
        </div>
        <div class="parts">
          ${parts.map((part, index) => this.asked(part, index))}
          ${
            answered || parts.length === 1
              ? nothing
              : html`<app-button icon="send" @click=${this.submit}>${text('submit')}</app-button>`
          }
        </div>
      </div>`
  }

  private read() {
    this.isRead = true
  }

  private divider() {
    const { shown } = this
    return html`<div class="divider">
      <b>${text('question')}</b>
      ${shown === 'questions' ? nothing : this.arrow('shut', shown === 'text' ? 'both' : 'questions')}
      ${shown === 'text' ? nothing : this.arrow('open', shown === 'questions' ? 'both' : 'text')}
    </div>`
  }

  /** Moves the border between the text and the questions. */
  private arrow(icon: 'shut' | 'open', next: 'both' | 'text' | 'questions') {
    return html`<app-icon-button
      icon=${icon}
      label=${text(icon === 'shut' ? 'moreQuestions' : 'moreText')}
      @click=${() => {
        this.shown = next
      }}
    ></app-icon-button>`
  }

  private asked(part: Part, index: number) {
    const verdict = judgePart(this.question, this.given, index)
    const isDone = this.answered || verdict !== undefined
    return html`<section
      tabindex="-1"
      @respond=${(event: CustomEvent<unknown>) => {
        event.stopPropagation()
        const given = this.answer(index, event.detail)
        // Otherwise screen readers would go on at the top of the page, far from the next question.
        const section = event.currentTarget as HTMLElement
        if (judgePart(this.question, given, index)) section.focus({ preventScroll: true })
      }}
    >
      <app-question
        .question=${part}
        .response=${this.given.parts[index]}
        ?answered=${isDone}
      ></app-question>
      ${this.why(part, isDone, verdict)}
    </section>`
  }

  /** Has its place from the start, so that the questions below don't move. */
  private why(part: Part, isDone: boolean, verdict?: Verdict) {
    const { why } = part.kind === 'choice' ? choice.explain(part) : spelling.explain(part)
    const look = isDone ? (verdict?.right ? 'right' : '') : 'later'
    return why
      ? html`<app-markup class="why ${look}" .text=${withPictures(why)}></app-markup>`
      : nothing
  }

  private answer(index: number, response: unknown): PassageResponse {
    this.last = index
    const parts = this.question.parts.map((_, other) => this.given.parts[other])
    const given = { parts: parts.with(index, response) }
    this.respond(given)
    return given
  }

  private async submit() {
    const { question } = this
    const open = question.parts.filter((part, index) => {
      if (judgePart(question, this.given, index)) return false
      const written = this.given.parts[index] as Written | undefined
      return part.kind === 'choice' || !written?.text.trim()
    })
    const answer = open.length
      ? await ui.ask({
          title: text('warning'),
          text: text('confirmSubmitUnanswered', open.length),
          buttons: [text('okSubmit'), text('cancelSubmit')],
        })
      : 0
    if (answer === 0 && this.isConnected) this.respond({ ...this.given, isSent: true })
  }

  static override styles = [
    controls,
    paper,
    css`
      :host {
        display: block;
      }
      .panes {
        display: grid;
        gap: var(--space-4);
      }
      .top {
        font-size: max(1rem, 0.65 * var(--question-size));
        line-height: 1.6;
      }
      .top app-side {
        --picture-height: min(26dvh, 14rem);
        padding: var(--space-3) var(--space-4);
        border-radius: var(--radius-m);
      }
      .split .top {
        position: sticky;
        top: var(--question-top, 0px);
        z-index: 1;
        margin: 0 calc(-1 * var(--space-4));
        padding: 0 var(--space-4);
        background: var(--color-page);
      }
      .both .top app-side {
        max-height: 34dvh;
        overflow: auto;
        overscroll-behavior: contain;
        /* As around it: otherwise browsers take a swipe to the right as a step back. */
        touch-action: pan-y pinch-zoom;
      }
      .questions .top app-side,
      .text .parts {
        display: none;
      }
      .divider {
        display: flex;
        align-items: center;
        border-bottom: 1px solid var(--color-line);
        color: var(--color-action);
        font-size: 1rem;
      }
      .divider b {
        flex: 1;
        font-weight: var(--weight-bold);
      }
      .parts {
        --part-size: calc(0.68 * var(--question-size));
        --places-display: none;
        --answer-display: block;
        --send-display: none;
        display: grid;
        gap: var(--space-5);
      }
      .parts:has(section:only-child) {
        --send-display: inline-flex;
      }
      section {
        display: grid;
        gap: var(--space-3);
        min-width: 0;
        outline: none;
      }
      /* Text is smaller when there are several questions. */
      app-choice-question,
      app-spelling-question {
        --question-size: var(--part-size);
        display: flex;
        gap: var(--space-3);
      }
      section ::part(front) {
        min-height: 0;
        padding: var(--card-inset, 0);
        background: var(--card-background, none);
        text-align: start;
        text-wrap: wrap;
      }
      .why {
        padding: var(--space-2) var(--space-3);
        border-radius: var(--radius-s);
        background: var(--color-sunken);
      }
      .why.later {
        visibility: hidden;
      }
      .why.right {
        background: var(--color-right-soft);
      }
      @media (min-width: 36rem) and (max-height: 30rem) {
        .split {
          grid-template-columns: repeat(2, minmax(0, 1fr));
          align-items: start;
        }
        .split .top {
          margin: 0;
          padding: 0;
        }
        .split .top app-side {
          display: grid;
          max-height: calc(100dvh - var(--header-height) - var(--question-top, 0px) - var(--space-4));
        }
        .split .parts {
          display: grid;
        }
        .divider {
          display: none;
        }
      }
      /* When the on-screen keyboard is open, only the question is visible. */
      @media (max-width: 36rem) and (max-height: 24rem) {
        .split .top {
          position: static;
        }
      }
    `,
  ]
}
