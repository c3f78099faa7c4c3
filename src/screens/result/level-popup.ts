/*
 * Shows a topic's picture with the name of a level and closes after four seconds or at a tap. The
 * topic must be set before showing, because the tone is taken from it before the dialog opens. The
 * timer is tied to the dialog's signal.
 */
import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Topic } from '../../../shared/records'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/topics/topic-picture'
import { useTone } from '../../widgets/topics/topic-picture'

const shownMs = 4000

/** Shows briefly that a new level was reached. A tap closes it. */
@customElement('app-level-popup')
export class LevelPopup extends Dialog {
  @property({ attribute: false }) topic!: Topic
  @property({ type: Boolean }) passed = false
  /** The name of the level. */
  @property() success = ''

  /**
   * The whole content is one button that closes the popup.
   */
  protected override hasCloseButton = false

  override show() {
    useTone(this, this.topic)
    const closed = super.show()
    const timer = setTimeout(() => this.hide(), shownMs)
    // When the signal ends before the time is up, the timer is cleared, so it doesn't hide the
    // popup a second time.
    this.signal.addEventListener('abort', () => clearTimeout(timer), { once: true })
    return closed
  }

  protected override content() {
    return html`<button @click=${() => this.hide()}>
      <span><app-topic-picture .topic=${this.topic} ?crowned=${this.passed}></app-topic-picture></span>
      <strong>${this.success}</strong>
    </button>`
  }

  /**
   * The circle takes the smallest of its three limits, so it fits on narrow and on low screens. At
   * 300px by 800px and 16px to the rem these are 176px, 168px and 288px, so it becomes 168px wide.
   */
  static override styles = [
    Dialog.styles,
    css`
      .content,
      .content button {
        --circle: min(11rem, 56vw, 36dvh);
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        place-items: center;
        gap: var(--space-4);
        width: 100%;
        padding-top: var(--space-4);
        border-radius: var(--radius-m);
        text-align: center;
      }
      span {
        display: grid;
        place-items: center;
        width: var(--circle);
        height: var(--circle);
        border-radius: 50%;
        background: var(--subject-soft);
        animation: grow 700ms cubic-bezier(0.3, 1.6, 0.6, 1);
      }
      app-topic-picture {
        font-size: calc(0.6 * var(--circle));
      }
      strong {
        font-size: var(--text-l);
        line-height: var(--line-tight);
        text-wrap: balance;
      }
      @keyframes grow {
        from {
          transform: scale(0.4);
        }
      }
      @media (prefers-reduced-motion: reduce) {
        span {
          animation: none;
        }
      }
    `,
  ]
}
