/*
 * Shows a folder as a panel with its picture and progress, followed by the list of its topics. The
 * data comes in through `shelves`, of which only the first is used, and the progress is worked out
 * anew from that shelf on each render. Events of the list and the options button go to the
 * activity, which answers by setting new properties.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { standingIn } from '../../../shared/learning/topics'
import { outOf, text } from '../../../shared/texts'
import { cardScreen, View } from '../../frame/view'
import '../../widgets/controls/icon-button'
import '../../widgets/signs/progress-bar'
import { tell } from '../../widgets/tell'
import '../../widgets/topics/topic-picture'
import { useTone } from '../../widgets/topics/topic-picture'
import './topic-list'
import type { Shelf, TopicList } from './topic-list'

/** The topics in a folder. */
@customElement('app-folder')
export class FolderView extends View {
  declare readonly tells: View['tells'] & TopicList['tells'] & { options: undefined }

  /**
   * Must be replaced, not changed in place, since Lit compares the old and new array by identity.
   * `TopicListActivity` therefore maps the shelves to a new array for each change.
   */
  @property({ attribute: false }) shelves: readonly Shelf[] = []
  @property({ type: Boolean }) admin = false
  @property({ type: Boolean }) hasOptions = false

  protected override actions() {
    return html`${
      this.hasOptions
        ? html`<app-icon-button
            icon="options"
            label=${text('setting')}
            @click=${() => tell(this, 'options')}
          ></app-icon-button>`
        : nothing
    }`
  }

  protected override content() {
    // There must be a shelf before the first render. `FolderActivity` ensures this by setting it
    // in its constructor.
    const shelf = this.shelves[0]!
    return html`<div class="columns">
      ${this.whole(shelf)}
      <app-topic-list tiles .shelf=${shelf} ?admin=${this.admin}></app-topic-list>
    </div>`
  }

  /** The folder's picture, and the progress in all its topics. */
  private whole({ folder, topics = [] }: Shelf) {
    // The topics of the shelf replace the folder's own `childTopics`, so that the figures agree
    // with the list beside them. While they load, the empty default gives a standing without
    // topics. The copy is needed because the shelf's array is read-only.
    const { levels, percent, reached } = standingIn({ ...folder, childTopics: [...topics] })
    const progress = levels
      ? html`<p>${
          EditionConfig.showsLevels
            ? html`<span role="img" aria-label=${text('levelsReached', levels, reached)}><strong>${outOf(reached, levels)}</strong> ${text('levels')}</span>`
            : html`<strong>${text('percent', percent)}</strong>`
        }</p>
        <app-progress-bar aria-hidden="true" .value=${percent}></app-progress-bar>`
      : nothing
    // Without levels there is no progress to show, and the check for `levels > 0` also keeps the
    // crown away, whatever `percent` says.
    return html`<section class=${levels ? 'whole' : 'whole bare'}>
      <app-topic-picture .topic=${folder} ?crowned=${levels > 0 && percent === 100}></app-topic-picture>
      ${progress}
    </section>`
  }

  /**
   * Sets the tone before the render that uses it. Unlike `content`, this step tolerates an empty
   * `shelves`.
   */
  protected override willUpdate() {
    const folder = this.shelves[0]?.folder
    if (folder) useTone(this, folder)
  }

  /**
   * `--standing` is set by `hideOldProgress`. Using `visibility` keeps the room of the hidden
   * figures, so nothing jumps when they appear, and the picture stays visible. The order of the
   * rules matters too: `.bare` hides the panel on narrow screens, and the later `.whole` rule with
   * `display: flex` has the same specificity and so brings it back on wide ones.
   */
  static override styles = [
    View.styles,
    cardScreen,
    css`
      .columns {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        gap: var(--space-4);
      }
      .whole {
        display: grid;
        grid-template: auto auto / auto minmax(0, 1fr);
        align-content: center;
        gap: var(--space-1) var(--space-4);
        padding: var(--space-4) var(--space-5) var(--space-4) var(--space-4);
        border-radius: var(--radius-l);
        background: var(--subject-soft);
        --progress-color: var(--subject);
        --color-sunken: var(--color-surface);
      }
      .whole > :not(app-topic-picture) {
        visibility: var(--standing, visible);
      }
      app-topic-picture {
        grid-row: span 2;
        font-size: 80px;
      }
      p {
        align-self: end;
        margin: 0;
        color: var(--color-text-soft);
        line-height: var(--line-tight);
      }
      strong {
        color: var(--color-text);
        font-size: var(--text-2xl);
        font-variant-numeric: tabular-nums;
      }
      app-progress-bar {
        align-self: start;
        padding-top: var(--space-1);
      }
      /* Without progress, the picture only fills the room beside the topics. */
      .bare {
        display: none;
      }
      /* The whole folder stays beside its topics while these scroll. */
      @container (min-width: 62rem) {
        .columns {
          grid-template-columns: 20rem minmax(0, 1fr);
          gap: var(--column-gap);
          min-height: 100%;
        }
        .whole {
          position: sticky;
          top: 0;
          display: flex;
          flex-direction: column;
          justify-content: center;
          gap: var(--space-5);
          min-height: 26rem;
          max-height: calc(100dvh - var(--header-height) - 2 * var(--space-4) - var(--safe-bottom));
          padding: var(--space-6);
        }
        app-topic-picture {
          align-self: center;
          font-size: min(11rem, 24dvh);
        }
        p {
          align-self: center;
          text-align: center;
        }
        strong {
          display: block;
          font-size: 2.75rem;
        }
        app-progress-bar {
          align-self: stretch;
        }
      }
    `,
  ]

  /** The list shows its own loading state. */
  protected override waiting() {
    return this.content()
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-folder': FolderView
  }
}
