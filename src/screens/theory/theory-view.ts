/*
 * Joins the pages of a topic into one text and renders it through `app-markup`, or shows an empty
 * message if there are no pages. After an update, the view measures the rendered text and lowers
 * the font size on the markup element until wide parts fit or the smallest size is reached. The
 * start button depends on `canStart`, and a tap on it reaches the owner as `start`.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { LanguageId } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { View } from '../../frame/view'
import { WordTaps } from '../../frame/words/word-taps'
import '../../widgets/controls/button'
import '../../widgets/media/markup'
import type { Markup } from '../../widgets/media/markup'
import '../../widgets/layout/message'
import { tell } from '../../widgets/tell'

/**
 * In em, like `size`. Text that starts at 1.1 or less is not made smaller.
 */
const smallest = 1.1

/** The theory pages of a topic, shown as one text. */
@customElement('app-theory')
export class TheoryView extends View {
  declare readonly tells: View['tells'] & { start: undefined }

  /** HTML from the content. */
  @property({ attribute: false }) pages: readonly string[] = []
  @property({ type: Number }) size = 1.5
  /** The language of the pages. */
  @property({ type: Number }) language: number = LanguageId.english
  @property({ type: Boolean }) canStart = false

  @query('app-markup') private markup?: Markup

  /**
   * The language is read through a function, so that a value set after construction counts too.
   */
  private readonly words = new WordTaps(this, () => this.language)

  protected override isText = true

  protected override actions() {
    return this.words.button()
  }

  protected override content() {
    const { pages } = this
    return pages.length
      ? html`<article>
          <h2 class="said">${text('theory')}</h2>
          <app-markup style="font-size: ${this.size}em" .text=${pages.map(cleaned).join('\n')}></app-markup>
        </article>`
      : html`<app-empty icon="book" text=${text('emptyTheory')}></app-empty>`
  }

  protected override footer() {
    return this.canStart
      ? html`<app-button @click=${() => tell(this, 'start')}>${text('start')}</app-button>`
      : nothing
  }

  protected override updated() {
    void this.fit()
  }

  /** Makes the text of wide tables smaller, so that they need less scrolling. */
  private async fit() {
    const { markup } = this
    // The markup element renders after this view has, so measuring earlier could see its old
    // content or none.
    await markup?.updateComplete
    const box = markup?.renderRoot.querySelector('table, mjx-container')
    if (!markup || !box) return
    // The width is measured again before each step, as the previous one may have been enough.
    // Starting at 1.5, the sizes tried are 1.4, 1.3, 1.2 and 1.1. `Math.max` keeps rounding errors
    // of the subtraction from going below the smallest size.
    for (let size = this.size; size > smallest && isTooWide(markup); size -= 0.1) {
      markup.style.fontSize = `${Math.max(size - 0.1, smallest)}em`
    }
  }

  static override styles = [
    View.styles,
    css`
      article {
        padding: var(--space-1) var(--space-4) var(--space-5);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
        font-size: 0.8rem;
      }
      app-markup {
        /* Prevents line breaks within words in table cells. */
        overflow-wrap: break-word;
      }
      footer app-button {
        display: block;
        max-width: var(--page-width);
        margin-inline: auto;
      }
    `,
  ]
}

/**
 * One element that is too wide is enough. A difference of one pixel is tolerated, because both
 * widths are rounded to whole pixels.
 */
const isTooWide = ({ renderRoot }: Markup) =>
  [...renderRoot.querySelectorAll('div, table')].some(
    ({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1,
  )

/** Older pages contain escaped quotes. */
const cleaned = (page: string) =>
  page
    .replaceAll('\\"', '"')
    .replace(/<table(?![^>]*\sstyle=)/g, '<table style="text-align: center"')

declare global {
  interface HTMLElementTagNameMap {
    'app-theory': TheoryView
  }
}
