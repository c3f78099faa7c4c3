/*
 * Turns the cards of a link into one question, opens it in a dialog and judges the learner's
 * answer on the spot. showShared prepares the question and sets it on the dialog before showing
 * it, because rendering and judging both read it. The question element reports an answer through a
 * respond event, the handler stores response and verdict, and the presence of a verdict makes the
 * next render add the answer panel.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { kindOf, type Question } from '../../../shared/questions/kinds/kinds'
import type { Verdict } from '../../../shared/questions/parts/question'
import { text } from '../../../shared/texts'
import type { CardIds } from '../../core/places'
import { settings } from '../../core/settings'
import { withLoading } from '../../core/ui'
import { player } from '../../data/media/player'
import { sounds } from '../../device/sounds'
import '../../games/feedback/answer-panel'
import { prepareShared } from '../../games/asking/prepare'
import { CardPanel } from '../../games/feedback/card-panel'
import { questionDialog } from '../../games/kinds/question-view'
import { useCardLook } from '../../games/parts/card-look'
import type { QuestionElement } from '../../games/parts/question-element'
import { Dialog } from '../../widgets/dialogs/dialog'
import { fill } from '../../widgets/tell'

/** A question from a shared link. The answer isn't recorded. */
@customElement('app-shared-question')
export class SharedQuestion extends Dialog {
  declare readonly tells: QuestionElement['tells'] & { ignored: undefined }

  @property({ attribute: false }) question!: Question
  @state() private response?: unknown
  @state() private verdict?: Verdict

  private readonly kept = new CardPanel(this)

  override heading = text('question')
  protected override look = 'page' as const

  /**
   * Runs before each render, so the note and row that content() takes from kept belong to the
   * current question.
   */
  protected override willUpdate() {
    useCardLook(this, settings())
    this.kept.show(this.question)
  }

  protected override content() {
    const { question, response, verdict } = this
    return html`<div class="question" @respond=${this.respond}>
      <app-question .question=${question} .response=${response} ?answered=${verdict !== undefined}></app-question>
      ${
        verdict
          ? html`<app-answer-panel
              .question=${question}
              .response=${response}
              ?right=${verdict.right}
              .verdict=${text(verdict.right ? 'correctAnswer' : 'incorrect')}
              .note=${this.kept.note}
              >${this.kept.row()}</app-answer-panel
            >`
          : nothing
      }
    </div>`
  }

  /**
   * The first verdict is final: later respond events return at once, so neither the shown answer
   * nor the panel can change. If judge gives no verdict, the response is still kept, but no panel
   * or sound follows and the next answer is judged afresh.
   */
  private respond({ detail }: CustomEvent<unknown>) {
    if (this.verdict) return
    this.response = detail
    this.verdict = kindOf(this.question).judge(this.question, detail)
    if (this.verdict) {
      player.stop()
      sounds.play(this.verdict.right ? 'SFX_Correct.mp3' : 'SFX_Incorrect.mp3')
    }
  }

  static override styles = [
    Dialog.styles,
    questionDialog,
    css`
      /* Takes the height that it has in a game, with room for what follows the answer. */
      .question {
        grid-template-rows: minmax(min-content, 65dvh) auto;
      }
    `,
  ]
}

/** Shows the cards of a shared link as one question, if they can be asked. */
export async function showShared(cardIds: CardIds, gameType: number) {
  const question = await withLoading(() => prepareShared(cardIds, gameType))
  // The result of show() is not awaited, so a caller of showShared doesn't wait for the dialog.
  // Without a question nothing opens here.
  if (question) void fill(new SharedQuestion(), { question }).show()
}

declare global {
  interface HTMLElementTagNameMap {
    'app-shared-question': SharedQuestion
  }
}
