import { LitElement, type PropertyValues } from 'lit'
import { property } from 'lit/decorators.js'
import { tell } from '../../widgets/tell'
import type { QuestionData } from '../engine/question'

/**
 * Base of the elements that show a question; each kind has one. `--question-size` sets the text size.
 * `updateComplete` also waits for nested elements, so that the size can be measured.
 */
export abstract class QuestionElement<
  Q extends QuestionData = QuestionData,
  R = unknown,
> extends LitElement {
  declare readonly tells: { respond: unknown }

  @property({ attribute: false }) question!: Q
  /** The learner's latest response; undefined at first. */
  @property({ attribute: false }) response?: R
  /** The response was checked or the time is up, so the right answer is shown. */
  @property({ type: Boolean, reflect: true }) answered = false

  /** Gets the focus when the control that was used is gone after a response. */
  protected nextControl = 'button:enabled'

  private usesKeys = false

  /** Set for long texts, which are scrolled instead of being made smaller. */
  readonly scrolls: boolean = false

  /** Called once there is feedback below a long text, to scroll to what the learner should see. */
  showMistake(_screen: HTMLElement) {}

  /**
   * Fires the whole response so far. The parent passes it back as `response`, and sets `answered` when
   * it was checked.
   */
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
