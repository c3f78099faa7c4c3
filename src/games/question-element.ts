import { LitElement } from 'lit'
import { property } from 'lit/decorators.js'
import { tell } from '../widgets/tell'
import type { QuestionData } from './engine/kind'

/**
 * Base of the elements that show a question, one a kind: asked, answered, and looked at again later.
 * `--question-size` gives the size of the text. `updateComplete` waits until it can be measured.
 */
export abstract class QuestionElement<
  Q extends QuestionData = QuestionData,
  R = unknown,
> extends LitElement {
  declare readonly tells: { respond: unknown }

  @property({ attribute: false }) question!: Q
  /** What the learner responded last; nothing in the beginning. */
  @property({ attribute: false }) response?: R
  /** The response was judged, or the time is up: it is shown what was right. */
  @property({ type: Boolean, reflect: true }) answered = false

  /** Tells the whole response so far. It comes back as `response`, and once it is judged as `answered`. */
  protected respond(response: R) {
    if (!this.answered) tell(this, 'respond', response)
  }

  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    const sides = this.renderRoot.querySelectorAll('app-side')
    await Promise.all([...sides].map(side => side.updateComplete))
    return done
  }
}
