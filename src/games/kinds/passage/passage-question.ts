/*
 * Shows a passage with its questions, gathers the answers and submits them together. Each question
 * is rendered by its own `app-question`, whose responses are caught here and merged into one
 * `PassageResponse` before they go on through `respond`. Verdicts aren't stored: `judgePart` works
 * them out again from the response whenever they are needed. When the whole question becomes
 * answered, explanations are added, and `willUpdate` and `getUpdateComplete` work as a pair to
 * keep the section answered last at the same height on the screen.
 */
import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, queryAll, state } from 'lit/decorators.js'
import { withPictures } from '../../../../shared/basics/media'
import { choice } from '../../../../shared/questions/kinds/choice'
import {
  judgePart,
  type Part,
  type PassageQuestion,
  type PassageResponse,
} from '../../../../shared/questions/kinds/passage'
import { spelling, type Written } from '../../../../shared/questions/kinds/spelling'
import { isShown, type Side } from '../../../../shared/questions/parts/sides'
import { text } from '../../../../shared/texts'
import { tagOf } from '../../../../shared/texts/languages'
import { ui } from '../../../core/ui'
import '../../../widgets/controls/button'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/controls/icon-button'
import '../../../widgets/media/markup'
import { paper } from '../../parts/card-look'
import '../question-view'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'

/** Lines of so many letters are paragraphs, unlike those of a note or a sign. */
const longLine = 200

/** Puts a gap between the paragraphs of a longer text. */
function inParagraphs(side: Side): Side {
  const lines = side.text.split(/<br ?\/?>/)
  // One long line is enough, if there is more than one line. Lines of 250 and 40 characters both
  // become paragraphs, while three lines of 60 stay as they are.
  const isLong = lines.length > 1 && lines.some(line => line.length >= longLine)
  // A paragraph can't contain these elements: the browser would close it early and leave empty
  // ones behind. Such text keeps its own structure.
  if (!isLong || /<(table|p|div|ul|ol)\b/.test(side.text)) return side
  // Returns a copy, so that the side that belongs to the question isn't changed by rendering it.
  return { ...side, text: lines.map(line => `<p>${line}</p>`).join('') }
}

/** Seconds to read the questions before the recording starts. */
const countdown = 20

/**
 * A text and its questions in two panes that scroll by themselves. The learner can give either the whole
 * height; the other keeps its place meanwhile.
 */
@customElement('app-passage-question')
export class PassageQuestionView extends QuestionElement<PassageQuestion, PassageResponse> {
  /**
   * `app-question` passes this on, and its `showsAnswer` then returns true without measuring any
   * marks.
   */
  override readonly scrolls = true

  /**
   * The value is also a class on the panes, so its names have to match the selectors in the
   * styles. On wide screens the styles show both panes, whatever the value is.
   */
  @state() private shown: 'both' | 'text' | 'questions' = 'both'

  /** Set if the device can't read the text aloud, so that it has to be read. */
  @state() private isRead = false

  /** Depending on the screen, the questions scroll by themselves or together with the text. */
  @queryAll('.parts, .panes') private scrollers!: NodeListOf<HTMLElement>

  /** The position of the question that was answered last. */
  private last = 0
  /** The question that has to stay where it is while others grow. */
  private held?: { section: Element; top: number }

  /**
   * Before the first answer there is no response. The empty list lets callers read `parts[index]`
   * and get undefined for each open question.
   */
  private get given(): PassageResponse {
    return this.response ?? { parts: [] }
  }

  protected override render() {
    const { answered, isRead, question, shown } = this
    const { front, parts } = question
    // Without visible text there is no need to split the screen.
    const isSplit = front.text !== '' && parts.length > 1 && (isRead || !front.isHeard)
    // If the panes are split, the passage takes the focus for scrolling by keyboard; if not, the
    // panes do so as a whole. The event `unheard` sets `isRead`, which can split a screen that was
    // whole before. The button to submit is for several questions only: with a single one, the
    // styles let it show its own button to send instead.
    return html`<div class="panes ${isSplit ? `split ${shown}` : ''}" tabindex=${isSplit ? nothing : 0}>
        ${
          isShown(front) || front.sound
            ? html`<div class="passage paper" tabindex=${isSplit || answered ? 0 : nothing}>
                <app-side zoom .side=${inParagraphs(front)} .rest=${answered || isRead ? undefined : ''} ?answered=${answered} .countdown=${answered ? 0 : countdown} @unheard=${this.read}></app-side>
              </div>`
            : nothing
        }
        ${isSplit ? this.divider() : nothing}
        <div class="parts" tabindex=${answered ? 0 : nothing}>
          ${parts.map((part, index) => this.asked(part, index))}
        </div>
      </div>
      ${
        answered || parts.length === 1
          ? nothing
          : html`<div class="foot"><app-button @click=${this.submit}>${text('submit')}</app-button></div>`
      }`
  }

  /** Keys scroll the text by itself, so screen readers leave it out when the whole question has the focus. */
  override get beginning() {
    // The passage only has a `tabindex` if the panes are split or the question is answered. In
    // other cases, or without a passage, this is null.
    return this.renderRoot.querySelector<HTMLElement>('.passage[tabindex]')
  }

  /** What was answered last. If the learner tapped "submit", the feedback only leaves the text. */
  override get seenPart(): Element {
    // Only `submit` sets `isSent`. If the wanted element doesn't exist, for instance because there
    // is no passage or no mark, the whole view stands in for it.
    const mark = this.lastSection?.querySelector('app-question')?.lastMark
    return (this.response?.isSent ? this.renderRoot.querySelector('.passage') : mark) ?? this
  }

  /**
   * There is one section for each part, in the same order, so the index of a part also finds its
   * section. Before the first render there are none, and the result is undefined.
   */
  private get lastSection() {
    return this.renderRoot.querySelectorAll('section')[this.last]
  }

  /**
   * Measures while the old layout is still in place. After rendering it would be too late to know
   * where the section was.
   */
  protected override willUpdate(changed: PropertyValues<this>) {
    super.willUpdate(changed)
    const { lastSection: section } = this
    // The map holds former values, so this only goes on if `answered` was false and has changed.
    // If it didn't change, `get` returns undefined and nothing is held.
    if (changed.get('answered') !== false || !section) return
    this.held = { section, top: section.getBoundingClientRect().top }
    // Reading this property calls `getUpdateComplete`, which does the scrolling. Without this
    // line, the place would only be kept if somebody else happened to wait for the update.
    void this.updateComplete
  }

  /** Explanations appear after the last answer, which keeps its place. */
  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    const { held } = this
    // Cleared before scrolling, as several callers may wait for the same update. The first one to
    // get here takes the measurement, and the others find nothing left to correct.
    this.held = undefined
    if (!held) return done
    for (const scroller of this.scrollers) {
      // If the section was at 300 and is now at 380, scrolling by 80 brings it back to 300. The
      // position is measured anew for each scroller: once the first has made up for the shift, the
      // difference is about 0 for the next. An element that can't scroll ignores the change and
      // leaves it to the other.
      scroller.scrollTop += held.section.getBoundingClientRect().top - held.top
    }
    return done
  }

  /**
   * Nothing here sets this back, so the view stays in this state as long as the element exists.
   */
  private read() {
    this.isRead = true
  }

  /**
   * The arrows move one step along the row "text", "both", "questions". In the middle there are
   * two arrows; at either end, only the one that leads back to "both".
   */
  private divider() {
    const { shown } = this
    return html`<div class="divider">
      <b role="heading" aria-level="2">${text('question')}</b>
      ${shown === 'questions' ? nothing : this.arrow('shut', shown === 'text' ? 'both' : 'questions')}
      ${shown === 'text' ? nothing : this.arrow('open', shown === 'questions' ? 'both' : 'text')}
    </div>`
  }

  /** Moves the border between the text and the questions. */
  private arrow(icon: 'shut' | 'open', next: 'both' | 'text' | 'questions') {
    // Setting `shown` is enough to move the border: as reactive state it causes a render, which
    // changes the class of the panes.
    return html`<app-icon-button
      icon=${icon}
      label=${text(icon === 'shut' ? 'moreQuestions' : 'moreText')}
      @click=${() => {
        this.shown = next
      }}
    ></app-icon-button>`
  }

  /**
   * Renders one question in a section. The section has a `tabindex` of -1 so that a script can
   * focus it, while the Tab key passes it by.
   */
  private asked(part: Part, index: number) {
    const verdict = judgePart(this.question, this.given, index)
    // A question is closed as soon as it has a verdict, even while others are open. Once the whole
    // is answered, questions without a verdict are closed too.
    const isDone = this.answered || verdict !== undefined
    // The event is stopped because its detail is the response to one part, which listeners further
    // up could take for that of the whole passage. The check uses the value returned by `answer`,
    // as `this.response` may not be up to date yet. The focus only moves if there is a verdict, so
    // it stays in a field whose text can't be judged so far.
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
      ${this.answered ? this.why(part, verdict?.right) : nothing}
    </section>`
  }

  /**
   * A question that was left open has no verdict when the whole is submitted. It then counts as
   * not right here and its explanation gets the neutral look.
   */
  private why(part: Part, isRight = false) {
    const { why, whyIn } = part.kind === 'choice' ? choice.explain(part) : spelling.explain(part)
    return why
      ? html`<app-markup class=${isRight ? 'why right' : 'why'} lang=${tagOf(whyIn)} .text=${withPictures(why)}></app-markup>`
      : nothing
  }

  /**
   * Merges the response to one question with those already given, and returns the result so that
   * the caller can judge it at once.
   */
  private answer(index: number, response: unknown): PassageResponse {
    // Has to be set before `respond`, since the update that follows looks up the last section to
    // hold it in place.
    this.last = index
    // Gives the list a slot for each question, because `with` throws a RangeError for an index
    // outside the list. If the last of three questions is answered first, the empty list becomes
    // three times undefined, and then index 2 is replaced. The former response stays unchanged, as
    // both steps make copies.
    const parts = this.question.parts.map((_, other) => this.given.parts[other])
    const given = { parts: parts.with(index, response) }
    this.respond(given)
    return given
  }

  private async submit() {
    const { question } = this
    // Collects the questions to warn about. A choice is open if it has no verdict. A written
    // answer only counts as open if its text is missing or blank, because text that was typed but
    // not judged yet is still an answer.
    const open = question.parts.filter((part, index) => {
      if (judgePart(question, this.given, index)) return false
      const written = this.given.parts[index] as Written | undefined
      return part.kind === 'choice' || !written?.text.trim()
    })
    // The result 0 stands for the first button, which confirms. With no open questions the dialog
    // is skipped and the same value is used; anything else leaves the question as it is.
    const answer = open.length
      ? await ui.ask({
          title: text('warning'),
          text: text('confirmSubmitUnanswered', open.length),
          buttons: [text('okSubmit'), text('cancelSubmit')],
        })
      : 0
    // The view may have been removed while the dialog was open, and must not respond then. The
    // answers are read again here instead of being kept from before the dialog.
    if (answer === 0 && this.isConnected) this.respond({ ...this.given, isSent: true })
  }

  /**
   * The rows of `.split` are the text, the divider and the questions. At a question height of
   * 700px, the text gets (700 - 116) / 2 = 292px. A pane without height is hidden but not removed,
   * which keeps its scroll position and takes it out of the tab order. The custom properties on
   * `.parts` are inherited by the questions inside. The media queries must stay last and repeat
   * `.split.text` and `.split.questions`, or the rows set above would win over the two columns.
   */
  static override styles = [
    controls,
    paper,
    css`
      :host {
        --inset: var(--space-4);
        display: flex;
        flex: 1;
        flex-direction: column;
        min-height: 0;
      }
      .panes {
        flex: 1;
        min-height: 0;
      }
      .panes:not(.split),
      .split > .passage,
      .split > .parts {
        overflow: hidden auto;
      }
      .panes,
      .passage,
      .parts {
        position: relative;
        overscroll-behavior: contain;
        scroll-padding: var(--space-2);
        /* Otherwise browsers take a swipe to the right as a step back. */
        touch-action: pan-y pinch-zoom;
      }
      /* The text keeps its height when there is feedback below, so that the questions stay where they are. */
      .split {
        --half: calc((var(--question-height, 100dvh - var(--header-height)) - 116px) / 2);
        display: grid;
        grid-template-rows: var(--half) auto minmax(0, 1fr);
      }
      .split.text {
        grid-template-rows: minmax(0, 1fr) auto 0;
      }
      .split.questions {
        grid-template-rows: 0 auto minmax(0, 1fr);
      }
      .text > .parts,
      .questions > .passage {
        visibility: hidden;
      }
      .paper {
        background: var(--card-background, var(--subject-soft));
        box-shadow: none;
        font-size: max(1rem, 0.65 * var(--question-size));
        line-height: 1.6;
      }
      .paper app-side {
        --picture-height: min(26dvh, 14rem);
        padding: var(--space-3) var(--inset);
      }
      /* The divider covers the end. */
      .split app-side {
        padding-bottom: calc(var(--space-3) + var(--radius-l));
      }
      .divider {
        z-index: 1;
        display: flex;
        align-items: center;
        min-height: 48px;
        margin-top: calc(-1 * var(--radius-l));
        padding: 0 var(--space-1) 0 var(--inset);
        border-bottom: 1px solid var(--color-line);
        border-radius: var(--radius-l) var(--radius-l) 0 0;
        background: var(--color-page);
        box-shadow: 0 -2px 6px rgb(19 23 49 / 6%);
        color: var(--color-action);
      }
      .questions .divider {
        margin-top: 0;
      }
      .divider b {
        flex: 1;
        color: var(--color-text);
        font-weight: var(--weight-bold);
      }
      .parts {
        --part-size: calc(0.68 * var(--question-size));
        --places-display: none;
        --answer-display: block;
        --send-display: none;
        --later-display: none;
        --topic-picture-display: none;
        --row-height: var(--touch);
        --short-text-size: 1em;
        display: grid;
        align-content: start;
        gap: var(--space-5);
      }
      .parts::before {
        content: "";
      }
      /* The feedback is a little higher than the button to submit. */
      .parts::after {
        height: var(--space-5);
        content: "";
      }
      .parts:has(section:only-child) {
        --send-display: inline-flex;
      }
      .foot {
        display: grid;
        padding: var(--space-3) var(--inset) calc(var(--space-3) + var(--safe-bottom));
        border-top: 1px solid var(--color-line);
        background: var(--color-surface);
      }
      section {
        display: grid;
        gap: var(--space-3);
        min-width: 0;
        padding-inline: var(--inset);
      }
      section:focus-visible {
        outline: 0;
      }
      /* Text is smaller when there are several questions. */
      app-choice-question,
      app-typed-question {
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
      .why.right {
        background: var(--color-right-soft);
      }
      @media (min-width: 44rem), (min-width: 480px) and (max-height: 480px) {
        .panes,
        .split.text,
        .split.questions {
          display: grid;
          grid-template: minmax(0, 1fr) / repeat(2, minmax(0, 1fr));
        }
        .panes > .passage,
        .panes > .parts {
          overflow: hidden auto;
          visibility: visible;
        }
        .panes > .passage {
          margin: var(--space-4) 0 var(--space-4) var(--space-4);
          border-radius: var(--radius-l);
        }
        .divider {
          display: none;
        }
        .panes + .foot {
          padding-inline-start: calc(50% + var(--inset));
        }
      }
      /* On larger screens, the text reaches the foot, and the button lies on the questions. */
      @media (min-width: 44rem) and (min-height: 40rem), (min-width: 62rem) {
        :host {
          position: relative;
        }
        .panes > .passage {
          margin: var(--space-4) 0 0 var(--side);
          border-radius: var(--radius-l) var(--radius-l) 0 0;
        }
        .panes > .parts section {
          padding-inline: var(--column-gap) var(--side);
        }
        .panes > .parts {
          --foot-height: calc(var(--touch) + 2 * var(--space-4) + var(--safe-bottom));
        }
        /* Also for who reaches the answers with the keyboard. */
        :host(:not([answered])) .parts {
          scroll-padding-bottom: var(--foot-height);
        }
        .panes > .parts::after {
          height: var(--foot-height);
        }
        .panes + .foot {
          position: absolute;
          inset: auto 0 0 50%;
          padding-inline: var(--column-gap) var(--side);
          border: 0;
          background: linear-gradient(transparent, var(--color-page) 30%);
        }
      }
      /* When the on-screen keyboard is open, only the questions are visible. */
      @media (max-width: 479px) and (max-height: 384px) {
        .split {
          grid-template-rows: 0 0 minmax(0, 1fr);
        }
        .split > :not(.parts),
        .foot {
          visibility: hidden;
          height: 0;
          min-height: 0;
          padding: 0;
          border: 0;
        }
      }
    `,
  ]
}
