import { LitElement, type PropertyValues } from 'lit'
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

  /** Where keys go on when a response has taken away the control that was used. */
  protected nextControl = 'button:enabled'

  private usesKeys = false

  /** A text as long as a page is scrolled; it isn't made smaller to fit the screen. */
  readonly scrolls: boolean = false

  /** Tells the whole response so far. It comes back as `response`, and once it is judged as `answered`. */
  protected respond(response: R) {
    this.usesKeys = this.renderRoot.querySelector(':focus-visible') !== null
    if (!this.answered) tell(this, 'respond', response)
  }

  protected override updated(changed: PropertyValues<this>) {
    if (!this.usesKeys || this.answered || !changed.has('response')) return
    const { activeElement } = this.renderRoot as ShadowRoot
    if (activeElement && !activeElement.matches(':disabled')) return
    this.renderRoot.querySelector<HTMLElement>(this.nextControl)?.focus()
  }

  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    const parts = this.renderRoot.querySelectorAll<LitElement>(
      'app-side, app-flip-card, app-question',
    )
    await Promise.all([...parts].map(part => part.updateComplete))
    return done
  }
}
