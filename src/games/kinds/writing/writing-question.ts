/*
 * Lets the learner answer a writing task in a text area whose content lives in the draft of a
 * talk, not in the element. Rendering reads that draft through the `sheet` getter, which also
 * starts recalling a stored text when the talk is a new one. Typing writes back into the draft,
 * and sending moves it into the discussion of the card. The draft isn't reactive state, so
 * whatever changes it has to request an update as well.
 */
import { css, html, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { withPictures } from '../../../../shared/basics/media'
import { longestEntry } from '../../../../shared/people/checks'
import type { TaskQuestion } from '../../../../shared/questions/kinds/writing'
import { backOf } from '../../../../shared/questions/parts/sides'
import { TalkType } from '../../../../shared/records/codes'
import { text } from '../../../../shared/texts'
import { tagOf } from '../../../../shared/texts/languages'
import { on } from '../../../core/events'
import { maySend, panels } from '../../../core/panels'
import { tellFailure, ui } from '../../../core/ui'
import { type Talk, talkAbout } from '../../../data/people/talk'
import { sheetOf } from '../../../data/people/unsent'
import { network } from '../../../device/network'
import '../../../widgets/controls/button'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/layout/expander'
import '../../../widgets/media/markup'
import '../../../widgets/signs/icons'
import { fillsHeight, fitted, longestWordOf } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'
import './task'

/** A writing task, with an example that the learner can open, and a sheet to write on. */
@customElement('app-writing-question')
export class WritingQuestionView extends QuestionElement<TaskQuestion<'writing'>, true> {
  override readonly scrolls = true

  /**
   * With a draft that isn't empty, this makes the task `busy`, and the styles then shrink the
   * picture.
   */
  @state() private hasFocus = false

  /**
   * The talk that `sheet` returned last. Comparing with it limits the recall to once for each
   * talk, though every render reads the getter.
   */
  private known?: Talk
  /**
   * Ends the listeners of one stay in the document. An aborted controller stays aborted, so each
   * connection needs a new one.
   */
  private life = new AbortController()

  /** Keeps the text, as if it was typed about the sheet itself. */
  private get sheet() {
    // The parent is the id from `sheetOf`, while `send` uses the card's own id. That keeps this
    // draft apart from the discussion of the card.
    const subject = { parentId: sheetOf(this.question.card.id!), type: TalkType.item }
    // Asked at every read, since after a login another talk may take the place of the known one.
    const sheet = (this.known ?? talkAbout(subject)).afterLogin()
    // `recall` gets the talk as an argument, because reading the getter there, before `known` is
    // set, would start another recall. The render that follows a recall finds the same talk and
    // stops.
    if (sheet !== this.known) this.recall(sheet)
    this.known = sheet
    return sheet
  }

  private recall(sheet: Talk) {
    // A failed recall is only logged, and the sheet goes on with the draft it has.
    void sheet.recallDraft().then(() => this.requestUpdate(), console.warn)
  }

  override connectedCallback() {
    super.connectedCallback()
    this.life = new AbortController()
    // The account's text may be longer.
    on('OnLoginEvent', () => this.requestUpdate(), this.life.signal)
    // The learner may come from another window.
    on('LearnerDataChangedEvent', () => this.recall(this.sheet), this.life.signal)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.life.abort()
  }

  protected override render() {
    const { card, front } = this.question
    const { draft } = this.sheet
    const count = draft.match(/\S+/g)?.length ?? 0
    return html`<app-task
      style=${longestWordOf([front.text])}
      .card=${card}
      ?answered=${this.answered}
      ?busy=${this.hasFocus || draft !== ''}
      @done=${() => this.respond(true)}
    >
      <app-side class=${front.image ? 'pictured' : ''} zoom .side=${front}></app-side>
      ${
        card.backText
          ? html`<app-expander heading=${text('example')}>
              <app-markup lang=${tagOf(backOf(card).writtenIn)} .text=${withPictures(card.backText)}></app-markup>
            </app-expander>`
          : nothing
      }
      <div slot="work" class="sheet">
        <span aria-hidden="true" ?hidden=${draft !== ''}><app-icon name="edit"></app-icon>${text('write')}</span>
        <textarea
          dir="auto"
          aria-label=${text('write')}
          maxlength=${longestEntry}
          .value=${draft}
          @input=${this.type}
          @focus=${this.noteFocus}
          @blur=${this.noteFocus}
        ></textarea>
        <output ?hidden=${!count}>${count} ${text('wordsLabel')}</output>
      </div>
      ${draft.trim() ? html`<app-button slot="send" icon="send" @click=${this.send}>${text('send')}</app-button>` : nothing}
    </app-task>`
  }

  private noteFocus({ type }: Event) {
    // Serves both events, so anything but `focus` counts as leaving.
    this.hasFocus = type === 'focus'
  }

  private type({ target }: Event) {
    this.sheet.draft = (target as HTMLTextAreaElement).value
    // Besides the count and the button, this keeps the value that Lit rendered last equal to the
    // typed one. Otherwise Lit could see no change when `send` empties the draft, and would leave
    // the text standing.
    this.requestUpdate()
  }

  /** Sends the text as a comment, so that others can answer. It stays among them if it can only be sent later. */
  private async send() {
    // Both checks come before the draft is touched, so the text stays on the sheet when either of
    // them ends the sending.
    if (!(await maySend())) return
    if (!network.isOnline) return ui.toast(text('offlineMode'))
    // Read after the wait, since a login in the meantime may have changed the talk.
    const { sheet } = this
    const { draft } = sheet
    // No `await` stands between reading the draft and emptying it, so of two calls that waited
    // together only one gets the text.
    sheet.draft = ''
    this.requestUpdate()
    // The first of two taps has sent it.
    if (!draft) return
    const task = { parentId: this.question.card.id!, type: TalkType.item }
    panels.discussion(task.parentId, task.type)
    const sent = talkAbout(task).write(draft)
    // The sheet stays empty after a failure too; the learner is told with the text `sentLater`.
    await sent.catch(error => tellFailure(error, undefined, text('sentLater')))
  }

  /**
   * The sheet keeps at least two lines of 2.25rem, and the textarea inherits that line height, so
   * its rows match the ruled lines. In the busy layout, `fitted` subtracts the picture's column:
   * on a page 400px wide with 16px per rem, that is 64 + 104 = 168px. The media queries repeat the
   * `[busy]` selector because `.pictured` alone is less specific, and the widest one must come
   * last to win.
   */
  static override styles = [
    controls,
    fillsHeight,
    css`
    app-task {
      --work-grow: 1000;
    }
    /* The sheet takes the height that is left, and keeps two lines where the text is long. */
    .sheet {
      --line-height: 2.25rem;
      position: relative;
      display: grid;
      grid-template-rows: minmax(calc(2 * var(--line-height)), 1fr) auto;
      overflow: hidden;
      border: 2px solid var(--color-line);
      border-radius: var(--radius-l);
      background: var(--color-surface);
      line-height: var(--line-height);
    }
    .sheet:focus-within {
      border-color: var(--color-action);
    }
    span {
      position: absolute;
      display: flex;
      align-items: center;
      gap: var(--space-2);
      padding-inline: var(--space-4);
      color: var(--color-action);
      font-weight: var(--weight-bold);
      pointer-events: none;
    }
    .sheet textarea {
      width: 100%;
      padding: 0 var(--space-4);
      resize: none;
      border: 0;
      outline: 0;
      /* Ruled lines that scroll with the text. */
      background: repeating-linear-gradient(
          transparent 0 calc(var(--line-height) - 1px),
          var(--color-line) 0 var(--line-height)
        )
        local;
      color: inherit;
      font: inherit;
    }
    /* How much the learner has written. */
    output {
      padding: 0 var(--space-4);
      color: var(--color-text-soft);
      font-size: var(--text-s);
      line-height: 1.6;
      text-align: end;
    }
    app-side {
      --picture-height: min(26dvh, 14rem);
    }
    /* The task stays in sight while the learner writes about the picture. */
    app-task[busy] .pictured {
      --picture-height: 4.8em;
      grid-template-columns: min(6.5rem, 36%) minmax(0, 1fr);
      font-size: ${fitted('1em', '64px + min(6.5rem, 36vw)')};
    }
    @media (min-width: 44rem) and (min-height: 40rem) {
      .pictured,
      app-task[busy] .pictured {
        --picture-height: min(26dvh, 14rem);
        grid-template-columns: repeat(2, minmax(0, 1fr));
        column-gap: var(--column-gap);
      }
    }
    @media (min-width: 62rem) {
      .pictured,
      app-task[busy] .pictured {
        --picture-height: min(36dvh, 18rem);
        grid-template-columns: minmax(0, 1fr);
      }
    }
    app-expander {
      color: var(--color-text);
      border-radius: var(--radius-m);
      box-shadow: var(--shadow-1);
      font-size: 1rem;
    }
    app-expander app-markup {
      padding: 0 var(--space-4) var(--space-4);
    }
  `,
  ]
}
