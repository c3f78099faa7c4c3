/*
 * Renders one article with its title, date and content, or an empty message as long as none is
 * set. The content goes through `withoutRegistration` on each render before the markup widget gets
 * it.
 */
import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { formatDateTime } from '../../../shared/basics/day'
import type { News } from '../../../shared/records'
import { View } from '../../frame/view'
import '../../widgets/signs/icons'
import '../../widgets/media/markup'
import '../../widgets/layout/message'

/** One article. */
@customElement('app-article')
export class ArticleView extends View {
  @property({ attribute: false }) article?: News

  protected override content() {
    const { article } = this
    if (!article) return html`<app-empty></app-empty>`
    return html`<article>
      <h2>${article.title}</h2>
      <p><app-icon name="calendar"></app-icon>${formatDateTime(article.createDate)}</p>
      <app-markup .text=${withoutRegistration(article.content)}></app-markup>
    </article>`
  }

  static override styles = [
    View.styles,
    css`
      article {
        padding: var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      h2 {
        margin: 0;
        font-size: 1.4em;
        line-height: var(--line-tight);
        text-align: center;
        text-wrap: balance;
      }
      p {
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      app-icon {
        width: 20px;
        height: 20px;
      }
    `,
  ]
}

/** Articles may contain buttons of the website that register for advice; they do nothing in the app. */
function withoutRegistration(content: string) {
  // Parses into a separate document, where scripts do not run, so the content can be changed
  // before it is shown. Broken HTML gives no error, and there is a body even for an empty text.
  const { body } = new DOMParser().parseFromString(content, 'text/html')
  // Matches the name anywhere in the class attribute, so both other classes before it and any
  // ending after the underscore are allowed.
  for (const button of body.querySelectorAll('[class*="btn-register-consultant_"]')) button.remove()
  // Leaves out the `html` and `body` tags that the parser added.
  return body.innerHTML
}

declare global {
  interface HTMLElementTagNameMap {
    'app-article': ArticleView
  }
}
