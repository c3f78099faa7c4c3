/*
 * Edits one side of a card as a value that is replaced, not modified: a change to text, picture or
 * sound makes a new `side` and sends it whole in the `side` event. Text is passed on at once.
 * Pictures and sounds are stored first, and the side then receives what the storing returned.
 * Meanwhile `awaited` names the latest picture job, and `ready` gathers all storing begun so far,
 * so an owner should wait for it before relying on the side being complete.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { mediaAddress } from '../../../shared/basics/media'
import { type DraftSide, emptySide } from '../../../shared/learning/own-cards'
import { text } from '../../../shared/texts'
import { attempt } from '../../core/ui'
import { pictureSearch } from '../../data/content/picture-search'
import { learner } from '../../data/learner/learner'
import { type PictureSource, pickPicture, preparePicture } from '../../widgets/media/choose-picture'
import { chooseSound } from './choose-sound'
import '../../widgets/controls/icon-button'
import '../../widgets/media/picture'
import '../../widgets/media/sound'
import { fill, tell } from '../../widgets/tell'
import '../../widgets/controls/text-field'
import { toast } from '../../widgets/dialogs/toast'
import { PictureSearch } from './picture-search'

/** Longer texts are smaller. */
const longestLarge = 60

/** The maximum length of the side's text to be used as the initial search text. */
const longestGuess = 10

/** Edits the text, picture and sound of one side of a card. With `paper`, it looks like that side. */
@customElement('app-side-editor')
export class SideEditor extends LitElement {
  declare readonly tells: { side: DraftSide }

  @property({ attribute: false }) side = emptySide
  @property() label = ''
  @property({ type: Number }) rows = 1
  @property() error = ''
  /**
   * Reflected because the styles select by this attribute, `:host([paper])`.
   */
  @property({ reflect: true }) paper?: 'question' | 'answer'
  /** Hides the sound, for wrong answers. */
  @property({ type: Boolean }) silent = false

  /** Set while a picture is being prepared. Its room is kept, so that nothing moves under the finger. */
  @state() private awaited?: () => Promise<string | undefined>
  private canSearch = false

  /** Resolves when all added files have been stored. */
  ready: Promise<unknown> = Promise.resolve()

  protected override render() {
    const { image, sound } = this.side
    // Lit calls listeners such as `addPicture` with this element as `this`, so they can be passed
    // unbound. The box for a picture appears as soon as one is awaited; if there is an old
    // picture, it stays visible until the new one replaces it. A text of 60 characters is still
    // large, one of 61 is `long`.
    return html`<app-text-field
        label=${this.label}
        rows=${this.rows}
        ?paper=${this.paper !== undefined}
        class=${this.side.text.length > longestLarge ? 'long' : ''}
        .value=${this.side.text}
        .error=${this.error}
        @input=${(event: Event) => this.change({ text: (event.target as HTMLInputElement).value })}
      ></app-text-field>
      <div class="buttons" role="group" aria-label=${this.label}>
        <app-icon-button icon="picture" label=${text('picture')} @click=${this.addPicture}></app-icon-button>
        ${
          this.silent
            ? nothing
            : html`<app-icon-button icon="record" label=${text('sound')} @click=${this.addSound}></app-icon-button>`
        }
        <slot></slot>
      </div>
      ${
        image || this.awaited
          ? html`<div class="added pictured" aria-busy=${this.awaited !== undefined}>
              ${
                image
                  ? html`<app-picture .src=${mediaAddress(image)}></app-picture>
                    ${this.remover({ image: '' })}`
                  : nothing
              }
            </div>`
          : nothing
      }
      ${
        sound
          ? html`<div class="added">
              <app-sound .heard=${{ sound }}></app-sound>
              ${this.remover({ sound: '' })}
            </div>`
          : nothing
      }`
  }

  private remover(change: Partial<DraftSide>) {
    return html`<app-icon-button
      icon="close"
      label=${text('remove')}
      @click=${() => this.change(change)}
    ></app-icon-button>`
  }

  /**
   * Copies the side as it is at this moment, so text typed while a file was being stored is kept
   * when its path arrives. The new object also makes Lit redraw and leaves the shared `emptySide`
   * untouched.
   */
  private change(change: Partial<DraftSide>) {
    this.side = { ...this.side, ...change }
    tell(this, 'side', this.side)
  }

  private async addPicture() {
    const picked = await pickPicture(...(this.canSearch ? [this.searched] : []))
    // Nothing is picked if the learner gives up, but also after a search on the web, which starts
    // its own job in `take`.
    if (!picked) return
    this.awaitPicture(async () => {
      const picture = await preparePicture(picked)
      return picture && this.keep(picture)
    })
  }

  /** The learner can go on typing meanwhile, or choose another picture instead. */
  private awaitPicture(store: () => Promise<string | undefined>) {
    // The function itself identifies the job, so callers must pass a new one each time. If A is
    // started and then B, A finds B here when it ends: its picture is ignored and the box stays
    // busy. When B ends, its picture is set and the box is released.
    this.awaited = store
    const isLatest = () => this.awaited === store
    const stored = attempt(async () => {
      const image = await store()
      if (image && isLatest()) this.change({ image })
    }).finally(() => {
      // In `finally`, so that a job that failed doesn't leave the box busy.
      if (isLatest()) this.awaited = undefined
    })
    // Chained to the former promise, so waiting covers earlier jobs too, even those whose picture
    // is no longer wanted. As the field is replaced here, read it at the moment of waiting.
    this.ready = Promise.all([this.ready, stored])
  }

  /** The service copies the picture from the web itself, so it needn't be uploaded from here. */
  private readonly searched: PictureSource = {
    label: text('searchImagesOnline'),
    icon: 'search',
    // Returns undefined even on success: the copying has been handed to `awaitPicture` already,
    // and a result would make `addPicture` prepare a second picture. The search starts with the
    // first ten characters, so "Photosynthesis" becomes "Photosynth".
    take: async () => {
      const words = this.side.text.trim().slice(0, longestGuess)
      const address = await fill(new PictureSearch(), { words }).show()
      if (address) this.awaitPicture(() => pictureSearch.copy(address))
      return undefined
    },
  }

  override connectedCallback() {
    super.connectedCallback()
    // Not waited for, so until the answer is there, a tap on the picture button simply doesn't
    // offer the search.
    void pictureSearch.isOffered().then(isOffered => {
      this.canSearch = isOffered
    })
  }

  private async addSound() {
    const sound = await chooseSound()
    if (!sound) return
    // The second handler turns a failed upload into a message, so that it doesn't make `ready`
    // reject. The side keeps the sound it had.
    const stored = this.keep(sound).then(
      path => this.change({ sound: path }),
      () => toast(text('soundUnplayable'), { long: true }),
    )
    this.ready = Promise.all([this.ready, stored])
  }

  private keep(file: Blob) {
    return learner().uploads.add(file)
  }

  /** A dialog that has just opened sets the focus before the field is there. */
  override async focus() {
    // Without waiting, a first call would find no field, and the `?.` would silently skip the
    // focus.
    await this.updateComplete
    this.renderRoot.querySelector('app-text-field')?.focus()
  }

  /**
   * Normally the buttons stand beside the text, and what was added spans both columns below. With
   * `paper` there is one column whose first row, the text, takes the spare height; `order` then
   * moves the buttons to the end. `.pictured` reserves 160px, the height of a picture, before one
   * is there.
   */
  static override styles = css`
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr) auto;
      gap: var(--space-2) var(--space-1);
    }
    .buttons {
      display: flex;
      min-width: calc(2 * var(--touch));
      /* Aligned with the first line of text, below the label. */
      padding-top: calc(var(--text-s) * var(--line) + var(--space-1) + 2px);
      color: var(--color-action);
    }
    .added {
      display: flex;
      grid-column: 1 / -1;
      align-items: center;
      justify-content: space-between;
      min-height: 48px;
      padding: var(--space-2) 0 var(--space-2) var(--space-2);
      border-radius: var(--radius-m);
      background: var(--color-sunken);
    }
    .pictured {
      min-height: 160px;
    }
    app-picture {
      --picture-height: 160px;
      border-radius: var(--radius-s);
    }
    :host([paper]) {
      grid-template: 1fr / minmax(0, 1fr);
      min-height: var(--least-side, 16.25rem);
      padding: var(--space-4) var(--space-5) var(--space-2);
      border: 2px solid transparent;
      border-radius: var(--radius-l);
      background: var(--subject-soft) border-box;
    }
    :host([paper='answer']) {
      border-color: var(--subject-deep);
      background: var(--color-surface);
      box-shadow: 0 6px 0 var(--subject-deep);
    }
    :host([paper]:focus-within) {
      border-color: var(--color-action);
    }
    @container (min-width: 62rem) {
      :host([paper]) {
        --text-size: var(--text-3xl);
      }
    }
    .long {
      --text-size: var(--text-l);
    }
    /* Below what was added. */
    :host([paper]) .buttons {
      order: 1;
      justify-content: end;
      margin-right: calc(-1 * var(--space-3));
      padding: 0;
    }
    /* With large text on a small phone, the text needs the room. */
    @container (max-width: 14rem) {
      :host([paper]) {
        min-height: 8rem;
        padding-inline: var(--space-3);
      }
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-side-editor': SideEditor
  }
}
