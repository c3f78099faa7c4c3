import { LitElement } from 'lit'
import { property } from 'lit/decorators.js'
import type { Question } from './engine/questions'

/**
 * Base of the elements that show a question, one a kind: asked, answered, and looked at again later.
 * `--question-size` gives the size of the text. `updateComplete` waits until it can be measured.
 */
export abstract class QuestionElement<Q extends Question = Question> extends LitElement {
  @property({ attribute: false }) question!: Q
  /** The choices that were tapped. */
  @property({ attribute: false }) picked: readonly number[] = []
  @property({ type: Boolean }) answered = false

  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    const sides = this.renderRoot.querySelectorAll('app-side')
    await Promise.all([...sides].map(side => side.updateComplete))
    return done
  }
}
