/*
 * Renders two coloured panels, one for making a topic and one for importing. The element holds no
 * state and knows no folder: a click on either button only sends an event through `tell`.
 * `TopicList`, which shows it for an empty folder of the learner, answers `make` with its own
 * `create` event and adds the folder there. `import` needs no folder and is handled by
 * `TopicListActivity`.
 */
import { css, html, LitElement } from 'lit'
import { customElement } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { pictureAddress } from '../../core/picture-address'
import '../../widgets/controls/button'
import { controls } from '../../widgets/controls/controls'
import { tell } from '../../widgets/tell'

/** Shown to learners without topics of their own: the two ways to get some. */
@customElement('app-first-own-topic')
export class FirstOwnTopic extends LitElement {
  /**
   * Typing only: `declare` creates no field at runtime. Both events carry no value, so a listener
   * has to know by itself which folder is meant.
   */
  declare readonly tells: { make: undefined; import: undefined }

  /**
   * The two tilted cards and the picture are decoration, so `aria-hidden` and the empty `alt` keep
   * them from screen readers, which go straight to the headings.
   */
  protected override render() {
    return html`<section class="make">
        <div class="cards" aria-hidden="true"><span>${text('question')}</span><span>${text('answer')}</span></div>
        <h2>${text('newTopicTitle')}</h2>
        <p>${text('emptyOwnTopics')}</p>
        <app-button icon="add" @click=${() => tell(this, 'make')}>${text('newTopicTitle')}</app-button>
      </section>
      <section class="import">
        <img alt="" src=${pictureAddress('images/icon/books.svg')} />
        <h2>${text('importLabel')}</h2>
        <p>${text('importHint')}</p>
        <app-button look="secondary" icon="search" @click=${() => tell(this, 'import')}>${text('importLabel')}</app-button>
      </section>`
  }

  /**
   * The inner `min(100%, 20rem)` lets a panel shrink with a narrow host: at 18rem there is one
   * column of 18rem, where a plain 20rem minimum would overflow. With room for two columns, the
   * panels stand side by side. The cards and the picture have `flex: 1`, so they take the spare
   * height of a panel and push text and button to its lower end.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: grid;
        flex: 1;
        grid-template-columns: repeat(auto-fit, minmax(min(100%, 20rem), 1fr));
        gap: var(--space-4);
      }
      section {
        display: flex;
        flex-direction: column;
        gap: var(--space-2);
        min-height: 19rem;
        padding: var(--space-5);
        border-radius: var(--radius-l);
      }
      .make {
        background: var(--teal-soft);
      }
      .import {
        background: var(--indigo-soft);
      }
      h2,
      p {
        margin: 0;
      }
      h2 {
        font-size: var(--text-xl);
        line-height: var(--line-tight);
      }
      p {
        margin-bottom: var(--space-2);
        color: var(--color-text-soft);
      }
      img {
        flex: 1;
        align-self: center;
        width: 8rem;
        min-height: 0;
      }
      .cards {
        display: grid;
        flex: 1;
        place-content: center;
        grid-template-columns: repeat(2, minmax(0, 8.5rem));
      }
      span {
        display: grid;
        place-items: center;
        height: 5.5rem;
        border-radius: var(--radius-m);
        background: var(--teal-deep);
        font-size: var(--text-l);
        transform: rotate(-6deg);
      }
      span + span {
        margin: 1.75rem 0 0 -1.25rem;
        background: var(--color-surface);
        box-shadow: 0 0 0 2px var(--teal-deep), 0 6px 0 var(--teal-deep);
        transform: rotate(4deg);
      }
      @media (min-width: 44rem) and (min-height: 40rem) {
        section {
          min-height: 28rem;
        }
      }
      /* With large text on a small phone, the text needs the room. */
      @container (max-width: 14rem) {
        :is(img, .cards) {
          display: none;
        }
      }
      @container (min-width: 62rem) {
        :host {
          gap: var(--column-gap);
        }
        section {
          padding: var(--space-6);
        }
        img {
          width: 11rem;
        }
        .cards {
          font-size: 1.4em;
        }
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-first-own-topic': FirstOwnTopic
  }
}
