import { LitElement, type PropertyValues } from 'lit'
import { property } from 'lit/decorators.js'
import type { QuestionData } from '../../../shared/questions/parts/question'
import { tell } from '../../widgets/tell'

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
  /** The topic's name, for questions that are a single word. */
  @property({ attribute: false }) about?: string
  /** The learner's latest response; undefined at first. */
  @property({ attribute: false }) response?: R
  /** The response was checked or the time is up, so the right answer is shown. */
  @property({ type: Boolean, reflect: true }) answered = false
  /** The question is repeated after a wrong answer. */
  @property({ type: Boolean }) again = false

  /** Gets the focus when the control that was used is gone after a response. */
  protected nextControl = 'button:enabled'

  private usesKeys = false

  /**
   * Whether the question was shown without its answer before. Then everything keeps its place, also where
   * the controls were.
   */
  protected wasOpen = false

  protected override willUpdate(_changed: PropertyValues<this>) {
    this.wasOpen ||= !this.answered
  }

  /** Set for long texts, which are scrolled instead of being made smaller. */
  readonly scrolls: boolean = false

  /** The part that gets the focus when the question appears, if that isn't the whole. */
  get beginning(): HTMLElement | null {
    return null
  }

  /** What the feedback leaves visible if it can. */
  get seenPart(): Element {
    return this
  }

  /** For kinds that end with controls, which disappear after the answer. */
  get lastMark(): Element {
    return [...this.renderRoot.querySelectorAll('.right, .wrong')].at(-1) ?? this
  }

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
      'app-side, app-flip-card, app-markup, app-question',
    )
    await Promise.all([...parts].map(part => part.updateComplete))
    return done
  }
}
