/*
 * Shows the news as cards in the shared listing, which gets a function that turns one article into
 * one card. A click on a card's title sends `article` with the whole record, so the receiver needs
 * no lookup. The list refers to the card only by type and tag name, which is why the card's class
 * can stand below it.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { formatDateTime } from '../../../shared/basics/day'
import type { News } from '../../../shared/records'
import { text } from '../../../shared/texts'
import type { Listing } from '../../data/sync/listing'
import { cardScreen, View } from '../../frame/view'
import { controls, wholeRow } from '../../widgets/controls/controls'
import { cutLines } from '../../widgets/layout/cut-lines'
import '../../widgets/signs/icons'
import '../../widgets/layout/listing'
import { tell } from '../../widgets/tell'
import './cover'

/** All articles, the latest first. */
@customElement('app-news-list')
export class NewsListView extends View {
  /**
   * Takes over the card's events, so that a listener on the list knows the type of `article`.
   */
  declare readonly tells: View['tells'] & NewsItem['tells']

  /**
   * Looked up when the view is created, not on each render.
   */
  override heading = text('news')
  /**
   * Has no default; the owner assigns it once the view exists.
   */
  @property({ attribute: false }) news!: Listing<News>

  protected override content() {
    return html`<app-listing
      .listing=${this.news}
      .row=${(article: News) => html`<app-news-item .article=${article}></app-news-item>`}
    ></app-listing>`
  }

  /**
   * The listing takes its number of columns from a custom property, which reaches into its shadow
   * tree where ordinary rules from here cannot.
   */
  static override styles = [
    View.styles,
    cardScreen,
    css`
      app-listing {
        --listing-columns: var(--card-columns);
        /* In columns, each part could end with a gap. */
        --part-display: contents;
      }
      /* Also on a phone on its side, where a single picture would fill the screen. */
      @container (min-width: 36rem) {
        app-listing {
          --listing-columns: 2;
        }
      }
    `,
  ]
}

/** The card of an article. */
@customElement('app-news-item')
export class NewsItem extends LitElement {
  declare readonly tells: { article: News }

  /**
   * `render` reads fields of it without a check, so it must be set before the first render, as the
   * list does in its template.
   */
  @property({ attribute: false }) article!: News

  /**
   * Only the title is a button. This gives keyboard users one stop for each card, named after the
   * article.
   */
  protected override render() {
    const { article } = this
    return html`<app-cover .src=${article.avatarUrl}></app-cover>
      <div class="texts">
        <small><app-icon name="calendar"></app-icon>${formatDateTime(article.createDate)}</small>
        <button class="cut main" @click=${() => tell(this, 'article', article)}>${article.title}</button>
      </div>`
  }

  /**
   * Hiding the overflow clips the cover to the rounded corners of the card.
   */
  static override styles = [
    controls,
    cutLines,
    wholeRow,
    css`
      :host {
        position: relative;
        display: block;
        overflow: hidden;
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      .texts {
        display: grid;
        gap: var(--space-1);
        padding: var(--space-3) var(--space-4) var(--space-4);
      }
      small {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      app-icon {
        width: 18px;
        height: 18px;
      }
      .main {
        --lines: 3;
        font-weight: var(--weight-bold);
        line-height: 1.35;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-news-list': NewsListView
    'app-news-item': NewsItem
  }
}
