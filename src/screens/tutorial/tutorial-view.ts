/*
 * Shows captioned pictures in a row that scrolls sideways, with buttons below to skip, turn the
 * page or take a tour. The scroll position decides which page is current: `turnOn` only starts a
 * movement, and `scrolled` then sets `step`, which redraws the dots, the buttons and the reachable
 * page. `target` remembers where a movement is heading until it gets there.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, query, state } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { edgeToEdge, View } from '../../frame/view'
import '../../widgets/controls/button'
import { pageLook, pagerLook, scrollToPage, shownPage } from '../../widgets/layout/pager'
import { tell } from '../../widgets/tell'

/** The captions of the pictures, which `scripts/pictures.ts` takes from the running app. */
const steps = [
  ['tutorialPracticeTopicTitle', 'tutorialOpenTopic'],
  ['tutorialTopicInfoTitle', 'tutorialBoxCounts'],
  ['practice', 'hintPracticeButton'],
  ['tutorialOptionsTitle', 'hintSettingGame'],
  ['reviewCalendar', 'hintCalendar'],
  ['tutorialStatisticsTitle', 'tutorialStatistics'],
  ['study', 'hintFlashcard'],
] as const

/** Seven pictures of the app, side by side. */
@customElement('app-tutorial')
export class TutorialView extends View {
  declare readonly tells: View['tells'] & Record<'skip' | 'tour', undefined>

  /** Whether the last picture leads to a tour of the home screen. */
  @property({ type: Boolean }) offersTour = false

  /**
   * Counts from 0, so it runs from 0 to 6 for the seven pictures. Only `scrolled` changes it,
   * which keeps swipes and taps alike.
   */
  @state() private step = 0
  /** The page to which the pages are moving. */
  private target?: number
  /**
   * Looked up in the rendered page, so it is there only after the first drawing.
   */
  @query('ol') private pages!: HTMLElement

  override heading = text('tutorial')

  /**
   * Pages other than the current one are inert, which keeps the focus and screen readers out of
   * them. The first two pictures load at once, so the next one is ready for the first turn; the
   * files count from 1, so position 0 shows `t1.jpg`.
   */
  protected override content() {
    return html`<ol @scroll=${this.scrolled}>
      ${steps.map(
        ([title, hint], position) => html`<li tabindex="0" ?inert=${position !== this.step}>
          <h2>${text(title)}</h2>
          <p>${text(hint)}</p>
          <img
            alt=""
            width="390"
            height="844"
            loading=${position < 2 ? 'eager' : 'lazy'}
            src="${import.meta.env.BASE_URL}images/tutorials/t${position + 1}.jpg"
          />
        </li>`,
      )}
    </ol>`
  }

  /**
   * On the last page, the tour takes the place of both "skip" and the dots. Without a tour the
   * dots stay, and the main button tells `skip`, as there is nothing left to turn to. Lit calls
   * `turnOn` with this element as `this`, so it needs no arrow function.
   */
  protected override footer() {
    const isLast = this.step === steps.length - 1
    return html`<div class="ways">
      ${isLast ? this.tour() : this.button('skip', text('skip'))}
      ${isLast && this.offersTour ? nothing : this.dots()}
      <app-button @click=${isLast ? () => tell(this, 'skip') : this.turnOn}
        >${text(isLast ? 'understood' : 'nextPage')}</app-button
      >
    </div>`
  }

  /**
   * Read aloud as one picture with a label such as "3/7", because the dots themselves have no
   * text.
   */
  private dots() {
    return html`<span class="dots" role="img" aria-label="${this.step + 1}/${steps.length}"
      >${steps.map((_, position) => html`<i ?data-here=${position === this.step}></i>`)}</span
    >`
  }

  private tour() {
    return this.offersTour ? this.button('tour', text('showAround')) : nothing
  }

  private button(name: 'skip' | 'tour', label: string) {
    return html`<app-button look="plain" @click=${() => tell(this, name)}>${label}</app-button>`
  }

  /** A tap that comes while the pages still move leads one page further. */
  private turnOn() {
    // Counts from the target while the pages move, as `step` lags behind. On step 1, two quick
    // taps aim at 2 and then 3; counting from `step` could aim at 2 twice. The last page, 6, is
    // the limit.
    this.target = Math.min((this.target ?? this.step) + 1, steps.length - 1)
    scrollToPage(this.pages, this.target, 'smooth')
  }

  private scrolled() {
    this.step = shownPage(this.pages)
    // Pages that are only passed don't clear the target. Once it is reached, the next tap counts
    // from `step` again.
    if (this.step === this.target) this.target = undefined
  }

  static override styles = [
    View.styles,
    edgeToEdge,
    css`
      ol {
        ${pagerLook}
        height: 100%;
        margin: 0;
        padding: 0;
        list-style: none;
      }
      ol::-webkit-scrollbar {
        display: none;
      }
      li {
        ${pageLook}
        display: flex;
        flex-direction: column;
        align-items: center;
        gap: var(--space-2);
        padding: var(--space-4) var(--space-5);
        text-align: center;
      }
      h2,
      p {
        max-width: 30rem;
        margin: 0;
        text-wrap: balance;
      }
      h2 {
        font-size: var(--text-xl);
        line-height: var(--line-tight);
      }
      p {
        color: var(--color-text-soft);
      }
      img {
        flex: 1 1 16rem;
        width: auto;
        max-width: 100%;
        min-height: 16rem;
        max-height: 844px;
        margin-top: var(--space-2);
        border: 1px solid var(--color-line);
        border-radius: var(--radius-m);
        object-fit: contain;
      }
      .ways {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        justify-content: space-between;
        gap: var(--space-3);
        max-width: var(--page-width);
        margin: 0 auto;
      }
      .ways app-button {
        flex: none;
      }
      .dots {
        display: flex;
        gap: 6px;
        margin: auto;
      }
      i {
        width: 8px;
        height: 8px;
        border-radius: 50%;
        background: var(--color-control);
        opacity: 0.4;
      }
      @container (max-width: 22rem) {
        .dots {
          display: none;
        }
      }
      i[data-here] {
        background: var(--color-action);
        opacity: 1;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-tutorial': TutorialView
  }
}
