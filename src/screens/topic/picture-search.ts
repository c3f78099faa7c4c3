/*
 * Finds pictures page by page and returns the address of the tapped one as the dialog's result. A
 * search resets `asked`, `addresses` and `page`, then `load` adds one page at a time. An observer
 * watches a thin element below the pictures and loads the next page when it comes into view while
 * the state is `idle`. This ends when a page brings no addresses or a request fails, and a failed
 * one can be retried.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { repeat } from 'lit/directives/repeat.js'
import { text } from '../../../shared/texts'
import { pictureSearch } from '../../data/content/picture-search'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/signs/dots'
import '../../widgets/layout/message'
import '../../widgets/controls/text-field'

/** Searches the web for pictures. Returns the address of the chosen one. */
@customElement('app-picture-search')
export class PictureSearch extends Dialog<string> {
  override heading = text('searchImagesOnline')
  @property() words = ''

  @state() private addresses: readonly string[] = []
  /**
   * Only `idle` lets the observer load more, so it can't start a second request during the first.
   */
  @state() private state: 'idle' | 'loading' | 'failed' | 'complete' = 'idle'
  private page = 0
  /**
   * The words that the listed pictures belong to. `words` changes with each key typed, so further
   * pages can't rely on it.
   */
  private asked = ''

  protected override look = 'page' as const

  private readonly watcher = new IntersectionObserver(([end]) => {
    // Without the check of `asked`, the end element would start a load before the first search, as
    // it is in view while the list is empty.
    if (end?.isIntersecting && this.state === 'idle' && this.asked) void this.load()
  })

  override show() {
    const chosen = super.show()
    if (this.words) void this.search()
    return chosen
  }

  private async search() {
    const words = this.words.trim()
    if (!words) return
    // All three are reset before loading, so an answer to other words that is still on its way
    // counts as late.
    Object.assign(this, { asked: words, addresses: [], page: 0 })
    await this.load()
  }

  /** Ignores results of an earlier search. */
  private async load() {
    const { asked, page } = this
    // Compares with the values from the start of this load. If page 2 was asked for twice, the
    // first answer raises `page` to 3 and the second is ignored.
    const isLate = () => this.asked !== asked || this.page !== page
    this.state = 'loading'
    try {
      const found = await pictureSearch.find(asked, page)
      if (isLate()) return
      // Leaves out missing addresses, since an empty array adds nothing to the result.
      const fresh = found.flatMap(address => address ?? [])
      // The set keeps the order and drops repeated addresses. They are the keys of `repeat` below,
      // which have to be unique.
      this.addresses = [...new Set([...this.addresses, ...fresh])]
      this.page++
      // Counts what the page brought, including pictures already listed. A page of nothing but
      // repeats therefore doesn't end the search.
      this.state = fresh.length ? 'idle' : 'complete'
    } catch (error) {
      console.warn('No pictures:', error)
      // `page` hasn't been raised, so a retry asks for the same page again.
      if (!isLate()) this.state = 'failed'
    }
  }

  protected override content() {
    return html`<div>
      <app-text-field
        ?autofocus=${!this.words}
        type="search"
        placeholder=${text('enterSearchKeyword')}
        .value=${this.words}
        @input=${(event: Event) => {
          this.words = (event.target as HTMLInputElement).value
        }}
        @enter=${this.search}
      ></app-text-field>
      <div class="found">
        ${repeat(
          this.addresses,
          address => address,
          (address, position) => html`<button
            aria-label="${text('picture')} ${position + 1}"
            @click=${() => this.hide(address)}
          >
            <img alt="" src=${address} referrerpolicy="no-referrer" @error=${() => this.drop(address)} />
          </button>`,
        )}
      </div>
      ${this.ending()}
      <div class="end"></div>
    </div>`
  }

  private ending() {
    const { addresses, state } = this
    if (state === 'loading') return html`<p role="status"><app-dots></app-dots></p>`
    if (state === 'failed') return html`<app-failed @retry=${this.load}></app-failed>`
    // If there are pictures, the list simply ends without a message.
    if (state === 'complete' && !addresses.length) {
      return html`<app-empty icon="picture" text=${text('noDataFound')}></app-empty>`
    }
    return nothing
  }

  /** Removes a picture that can't be loaded. */
  private drop(address: string) {
    this.addresses = this.addresses.filter(other => other !== address)
  }

  /** Observes again, since the end of the list may still be visible after a short page. */
  protected override updated() {
    this.watcher.disconnect()
    const end = this.renderRoot.querySelector('.end')
    // A new observation reports the current visibility once, even if nothing has been scrolled.
    if (end) this.watcher.observe(end)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.watcher.disconnect()
  }

  static override styles = [
    Dialog.styles,
    css`
      .found {
        display: grid;
        grid-template-columns: 1fr 1fr;
        gap: var(--space-2);
        margin-top: var(--space-4);
      }
      .found button {
        aspect-ratio: 4 / 3;
        overflow: hidden;
        border-radius: var(--radius-m);
        background: var(--color-sunken);
      }
      img {
        width: 100%;
        height: 100%;
        object-fit: cover;
      }
      p {
        display: grid;
        place-items: center;
      }
      .end {
        height: 1px;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-picture-search': PictureSearch
  }
}
