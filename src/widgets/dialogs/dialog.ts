import { type CSSResultGroup, css, html, LitElement, nothing } from 'lit'
import { property } from 'lit/decorators.js'
import { aborted } from '../../../shared/basics/signals'
import { text } from '../../../shared/texts'
import { controls } from '../controls/controls'
import { noteChange } from '../controls/double-tap'
import { dialogStack } from './dialog-stack'
import '../layout/header'
import '../controls/icon-button'

/**
 * Base class of all dialogs. Subclasses define `content` and, if needed, `footer` and `actions`. They
 * return a result with `hide(result)`: `const result = await new MyDialog().show()`. The result is
 * undefined if the learner closed the dialog in another way.
 */
export abstract class Dialog<Result = void> extends LitElement {
  @property() heading = ''
  /** A smaller line below the heading; only on a page. */
  @property() subheading = ''

  /** A box in the middle, a sheet at the bottom, or a full page with a header and back button. */
  protected look: 'box' | 'sheet' | 'page' = 'box'
  protected hasCloseButton = true
  protected closesOnBackground = true
  /** Set if the content has no controls, so that it can be scrolled with the keyboard. */
  protected isText = false
  /** Set if the content is a short message, which screen readers then say when the dialog opens. */
  protected isMessage = false

  private opening?: Opening<Result>

  protected abstract content(): unknown

  protected footer(): unknown {
    return nothing
  }

  /** Buttons on the right side of a page's header. */
  protected actions(): unknown {
    return nothing
  }

  get isShowing() {
    return this.opening !== undefined
  }

  /** Aborted when the dialog closes. Pass it to listeners, timers and requests. */
  get signal() {
    return this.opening?.life.signal ?? aborted
  }

  /** Opens the dialog on top of all others. If it is already open, moves it to the top. */
  show(): Promise<Result | undefined> {
    if (!this.opening) noteChange()
    this.opening ??= new Opening()
    dialogStack.enter(this)
    if (!this.isConnected) document.body.append(this)
    void this.raise()
    return this.opening.closed
  }

  hide(result?: Result) {
    dialogStack.leave(this)
    const closed = this.opening
    if (closed) noteChange()
    this.opening = undefined
    closed?.life.abort()
    closed?.answer(result)
    void this.lower()
  }

  protected override render() {
    return html`<dialog
      class=${this.look}
      aria-label=${this.heading || nothing}
      aria-labelledby=${this.isMessage && !this.heading ? 'content' : nothing}
      aria-describedby=${this.isMessage && this.heading ? 'content' : nothing}
      closedby="closerequest"
      @cancel=${this.cancel}
      @close=${this.closedByBrowser}
      @click=${this.tapBackground}
    >
      ${this.look === 'page' ? this.pageHeader() : this.boxHeader()}
      <div id="content" class="content" tabindex=${this.isText ? 0 : nothing}>${this.content()}</div>
      <footer role="none">${this.footer()}</footer>
    </dialog>`
  }

  private pageHeader() {
    return html`<app-header back .heading=${this.heading} .subheading=${this.subheading} @back=${this.goBack}>
      ${this.actions()}
    </app-header>`
  }

  private boxHeader() {
    if (!this.heading && !this.hasCloseButton) return nothing
    return html`<header role="none">
      <h2>${this.heading}</h2>
      ${
        this.hasCloseButton
          ? html`<app-icon-button
              icon="close"
              label=${text('close')}
              @click=${() => this.hide()}
            ></app-icon-button>`
          : nothing
      }
    </header>`
  }

  private get dialog() {
    return this.renderRoot.querySelector('dialog')
  }

  private async raise() {
    await this.updateComplete
    if (!this.isShowing || !this.dialog) return
    // The browser only moves a dialog to the top when it is opened again.
    if (this.dialog.open) this.dialog.close()
    this.dialog.ariaHidden = null
    this.dialog.showModal()
    // The browser doesn't find `autofocus` inside shadow roots.
    this.renderRoot.querySelector<HTMLElement>('[autofocus]')?.focus()
  }

  private async lower() {
    const dialog = this.dialog
    dialog?.close()
    // Hides the dialog from screen readers while it fades out.
    if (dialog) dialog.ariaHidden = 'true'
    await Promise.allSettled(dialog?.getAnimations().map(animation => animation.finished) ?? [])
    if (!this.isShowing) this.remove()
  }

  private goBack(event: Event) {
    event.stopPropagation()
    this.hide()
  }

  private cancel(event: Event) {
    event.preventDefault()
    if (event.target === this.dialog) this.hide()
  }

  private closedByBrowser() {
    if (this.isShowing && !this.dialog?.open) this.hide()
  }

  private tapBackground(event: Event) {
    if (this.closesOnBackground && event.target === this.dialog) this.hide()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    if (this.isShowing) this.hide()
  }

  static override styles: CSSResultGroup = [
    controls,
    css`
      dialog {
        display: none;
        flex-direction: column;
        width: min(100% - 2 * var(--space-4), 26rem);
        max-width: none;
        max-height: calc(100dvh - 2 * var(--space-5) - var(--safe-top) - var(--safe-bottom));
        inset-block: var(--safe-top) var(--safe-bottom);
        margin: auto;
        padding: 0;
        overflow: hidden;
        border: 0;
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-3);
        color: var(--color-text);
        opacity: 0;
        transform: translateY(12px);
        transition: opacity var(--calm) var(--ease), transform var(--calm) var(--ease),
          display var(--calm) allow-discrete, overlay var(--calm) allow-discrete;
      }
      dialog[open] {
        display: flex;
        opacity: 1;
        transform: none;
      }
      dialog::backdrop {
        background: rgb(19 23 49 / 50%);
        opacity: 0;
        transition: opacity var(--calm), display var(--calm) allow-discrete,
          overlay var(--calm) allow-discrete;
      }
      dialog[open]::backdrop {
        opacity: 1;
      }
      @starting-style {
        dialog[open] {
          opacity: 0;
          transform: translateY(12px);
        }
        dialog[open]::backdrop {
          opacity: 0;
        }
      }

      dialog.sheet {
        width: min(100%, var(--page-width));
        bottom: 0;
        margin-bottom: 0;
        border-radius: var(--radius-l) var(--radius-l) 0 0;
        transform: translateY(40%);
      }
      dialog.sheet[open] {
        transform: none;
      }
      @starting-style {
        dialog.sheet[open] {
          transform: translateY(40%);
        }
      }

      dialog.page {
        width: 100%;
        inset-block: 0;
        height: 100dvh;
        max-height: none;
        border-radius: 0;
        background: var(--color-page);
        transform: translateX(24%);
      }
      dialog.page[open] {
        transform: none;
      }
      @starting-style {
        dialog.page[open] {
          transform: translateX(24%);
        }
      }

      header {
        display: flex;
        flex: none;
        align-items: flex-start;
        padding: var(--space-3) var(--space-3) 0 var(--space-5);
      }
      h2 {
        flex: 1;
        min-width: 0;
        margin: 0;
        padding: 9px 0;
        font-size: var(--text-l);
        font-weight: var(--weight-bold);
        line-height: 1.45;
        overflow-wrap: anywhere;
      }
      /* Browsers focus it when the dialog opens, so that keys scroll it. */
      .content:focus-visible {
        outline: 0;
      }
      .content {
        flex: 1 1 auto;
        min-height: 0;
        padding: var(--space-2) var(--space-5) var(--space-5);
        overflow: auto;
        overscroll-behavior: contain;
      }
      .content:first-child {
        padding-top: var(--space-5);
      }
      .page .content {
        padding: var(--space-4);
      }
      .page .content:has(+ footer:empty)::after {
        display: block;
        height: var(--end-room, var(--safe-bottom));
        content: "";
      }
      footer {
        display: flex;
        flex: none;
        flex-wrap: wrap;
        gap: var(--space-3);
        padding: 0 var(--space-5) calc(var(--space-5) + var(--safe-bottom));
      }
      .page .content > * {
        max-width: var(--page-width);
        margin-inline: auto;
      }
      .page footer {
        justify-content: center;
        padding: var(--space-3) max(var(--space-4), (100% - var(--page-width)) / 2)
          calc(var(--space-3) + var(--safe-bottom));
        border-top: 1px solid var(--color-line);
        background: var(--color-surface);
      }
      footer:empty {
        display: none;
      }
      footer > * {
        flex: 1 1 6rem;
        max-width: var(--page-width);
      }
    `,
  ]
}

class Opening<Result> {
  readonly life = new AbortController()
  answer!: (result?: Result) => void
  readonly closed = new Promise<Result | undefined>(resolve => {
    this.answer = resolve
  })
}
