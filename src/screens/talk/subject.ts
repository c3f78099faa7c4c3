/*
 * Shows the card that a discussion is about, with the question and its answer one below the other
 * in an expander. `studyQuestion` turns the card into two sides, and `render` treats both alike,
 * leaving out whatever a side lacks.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { mediaAddress, withPictures } from '../../../shared/basics/media'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import type { Card } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { tagOf } from '../../../shared/texts/languages'
import '../../widgets/layout/expander'
import '../../widgets/media/markup'
import '../../widgets/media/picture'

/** Shows the question that a discussion is about. It can be closed. */
@customElement('app-talk-subject')
export class TalkSubject extends LitElement {
  @property({ attribute: false }) card!: Card

  protected override render() {
    // A side may have words, a picture or both. Position 0 is the front and gets no class;
    // position 1 is the back and gets `answer`, which colours it and makes it smaller.
    const { front, back } = studyQuestion(this.card)
    // `open` is a fixed attribute of the template, so Lit doesn't set it again when the card is
    // rendered anew.
    return html`<app-expander open heading=${text('question')}>
      <div class="card">
        ${[front, back].map(
          ({ image, text: words, writtenIn }, position) => html`
            ${words ? html`<app-markup class=${position ? 'answer' : ''} lang=${tagOf(writtenIn)} .text=${withPictures(words)}></app-markup>` : nothing}
            ${image ? html`<app-picture .src=${mediaAddress(image)}></app-picture>` : nothing}
          `,
        )}
      </div>
    </app-expander>`
  }

  /**
   * The height is limited so that a long card scrolls within itself and leaves room for the
   * comments below.
   */
  static override styles = css`
    :host {
      flex: none;
      border-bottom: 1px solid var(--color-line);
      background: var(--color-surface);
    }
    app-expander {
      max-width: var(--page-width);
      margin-inline: auto;
    }
    .card {
      display: grid;
      gap: var(--space-2);
      max-height: 32dvh;
      padding: 0 var(--space-4) var(--space-4);
      overflow: auto;
      overscroll-behavior: contain;
      font-size: var(--text-l);
    }
    .answer {
      color: var(--color-right-text);
      font-size: var(--text-m);
    }
    app-picture {
      --picture-height: 20dvh;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-talk-subject': TalkSubject
  }
}
