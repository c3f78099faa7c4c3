/*
 * Asks at most two questions, one after the other, with `step` as the only state. `render` picks
 * the question, `ask` lays it out with its two answers, and each answer goes through `go`, which
 * sets the next step and may start an action. "Not really" leads from the stars to the words; the
 * other answers lead to `done`, where nothing is rendered.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { rateApp, storeUrl } from '../../device/store'
import '../../widgets/controls/button'

/**
 * Asks for a rating in the store. If the learner doesn't enjoy the app, or there is no store, asks for
 * feedback instead.
 */
@customElement('app-rating-card')
export class RatingCard extends LitElement {
  /**
   * Chosen once, when the element is created. The answer isn't kept here, so a new card starts
   * over.
   */
  @state() private step: 'stars' | 'words' | 'done' = storeUrl() ? 'stars' : 'words'

  protected override render() {
    if (this.step === 'done') return nothing
    return this.step === 'stars'
      ? this.ask(
          text('enjoyingApp', EditionConfig.appName) + text('voteFiveStars'),
          [text('notReally'), () => this.go('words')],
          [text('ok'), () => this.go('done', rateApp)],
        )
      : this.ask(
          text('askFeedback'),
          [text('noThanks'), () => this.go('done')],
          [text('okSure'), () => this.go('done', panels.feedback)],
        )
  }

  private ask(question: string, no: [string, () => void], yes: [string, () => void]) {
    return html`<section>
      <p>${question}</p>
      <app-button look="secondary" @click=${no[1]}>${no[0]}</app-button>
      <app-button @click=${yes[1]}>${yes[0]}</app-button>
    </section>`
  }

  private go(step: RatingCard['step'], then?: () => unknown) {
    // The step comes first, so the card moves on even if the action throws. Lit renders the change
    // later, after this method has returned.
    this.step = step
    then?.()
  }

  static override styles = css`
    section {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-3);
      padding: var(--space-4);
      border-radius: var(--radius-l);
      background: var(--color-theme-soft);
    }
    p {
      flex: 1 1 100%;
      margin: 0;
      font-weight: var(--weight-medium);
      text-align: center;
      text-wrap: balance;
    }
    app-button {
      flex: 1;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-rating-card': RatingCard
  }
}
