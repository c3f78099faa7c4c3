import { css, html, nothing } from 'lit'
import { customElement } from 'lit/decorators.js'
import { withPictures } from '../../../model/basics/media'
import { text } from '../../../texts'
import '../../../widgets/layout/expander'
import '../../../widgets/media/markup'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'
import './task'
import type { TaskQuestion } from './writing'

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
    </app-task>`
  }

  static override styles = css`
    :host {
      display: flex;
      flex: 1;
      flex-direction: column;
    }
    app-side {
      --picture-height: min(26dvh, 14rem);
    }
    app-expander {
      border-radius: var(--radius-m);
      box-shadow: var(--shadow-1);
      font-size: 1rem;
    }
    app-expander app-markup {
      padding: 0 var(--space-4) var(--space-4);
    }
  `
}
