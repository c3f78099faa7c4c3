import { css, html, nothing } from 'lit'
import { customElement } from 'lit/decorators.js'
import { withPictures } from '../../../../shared/basics/media'
import type { TaskQuestion } from '../../../../shared/questions/kinds/writing'
import { TalkType } from '../../../../shared/records/codes'
import { text } from '../../../../shared/texts'
import { ensureAccount, panels } from '../../../core/panels'
import '../../../widgets/controls/button'
import '../../../widgets/layout/expander'
import '../../../widgets/media/markup'
import { fillsHeight } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'
import './task'

/** A writing task, with an example that the learner can open. */
@customElement('app-writing-question')
export class WritingQuestionView extends QuestionElement<TaskQuestion<'writing'>, true> {
  override readonly scrolls = true

  protected override render() {
    const { card, front } = this.question
    return html`<app-task .card=${card} ?answered=${this.answered} @done=${() => this.respond(true)}>
      <app-side zoom .side=${front}></app-side>
      ${
        card.backText
          ? html`<app-expander heading=${text('example')}>
              <app-markup .text=${withPictures(card.backText)}></app-markup>
            </app-expander>`
          : nothing
      }
      <div slot="work" class="sheet">
        <app-button icon="edit" @click=${this.write}>${text('write')}</app-button>
      </div>
    </app-task>`
  }

  /** Texts are written as comments, so that others can answer. */
  private async write() {
    if (await ensureAccount()) panels.discussion(this.question.card.id!, TalkType.item)
  }

  static override styles = [
    fillsHeight,
    css`
    app-task {
      --work-grow: 1000;
    }
    /* The sheet takes the height that is left, and keeps a line where the text is long. */
    .sheet {
      --line-height: 2.25rem;
      display: flex;
      align-items: end;
      min-height: calc(52px + 2 * var(--space-3));
      padding: var(--space-3);
      border: 2px solid var(--color-action);
      border-radius: var(--radius-l);
      background: repeating-linear-gradient(
          transparent 0 calc(var(--line-height) - 1px),
          var(--color-line) 0 var(--line-height)
        )
        var(--color-surface);
    }
    /* On a phone in landscape, there is only room for the button. */
    @media (max-height: 30rem) and (orientation: landscape) {
      .sheet {
        padding: 0;
        border: 0;
        background: none;
      }
    }
    .sheet app-button {
      display: grid;
      flex: 1;
      min-height: 52px;
      font-size: var(--text-l);
    }
    app-side {
      --picture-height: min(26dvh, 14rem);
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
