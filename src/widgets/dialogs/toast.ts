import { css, html, LitElement, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { putOnTop } from './top-layer'

export interface ToastOptions {
  /** Shows the message longer, for long texts. */
  long?: boolean
  position?: 'top' | 'centre' | 'bottom'
}

const positions = ['top', 'centre', 'bottom'] as const

interface ToastMessage {
  text: string
  position: (typeof positions)[number]
  time: number
}

/** Messages within this time are shown together; a later one replaces them. */
const togetherMs = 500

/**
 * Lets screen readers announce a text. Older browsers don't support this; there, the messages are a
 * live region, which doesn't work while a dialog is open.
 */
const page = globalThis.document as (Document & { ariaNotify?(text: string): void }) | undefined

/**
 * Shows a short message on top of everything, including dialogs. It disappears by itself, or earlier
 * when the returned function is called.
 */
export function toast(
  text: string,
  { long = false, position = 'top' }: ToastOptions = {},
): () => void {
  const message = { text, position, time: performance.now() }
  toasts ??= document.createElement('app-toasts')
  toasts.add(message)
  page?.ariaNotify?.(text)
  const drop = () => toasts?.drop(message)
  setTimeout(drop, long ? 5000 : 2500)
  return drop
}

@customElement('app-toasts')
export class Toasts extends LitElement {
  @state() private messages: ToastMessage[] = []

  add(message: ToastMessage) {
    const others = this.messages.filter(
      other =>
        other.position !== message.position ||
        (other.text !== message.text && message.time - other.time < togetherMs),
    )
    this.messages = [...others, message]
    putOnTop(this)
  }

  drop(message: ToastMessage) {
    this.messages = this.messages.filter(other => other !== message)
    if (this.messages.length === 0) this.remove()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    // In older browsers, the messages go with the dialog that shows them.
    queueMicrotask(() => this.messages.length > 0 && !this.isConnected && putOnTop(this))
  }

  protected override render() {
    return positions.map(
      position => html`<div class=${position} role="status" aria-live=${page?.ariaNotify ? 'off' : nothing}>
        ${this.messages
          .filter(message => message.position === position)
          .map(message => html`<p>${message.text}</p>`)}
      </div>`,
    )
  }

  static override styles = css`
    :host {
      position: fixed;
      inset: 0;
      z-index: 1;
      display: grid;
      grid-template-rows: 1fr auto 1fr;
      width: auto;
      height: auto;
      /* On the title, between the outer buttons of the header: nobody types or taps there. */
      padding: calc(var(--safe-top) + var(--space-1)) calc(var(--touch) + var(--space-2))
        calc(var(--space-7) + var(--safe-bottom));
      border: 0;
      background: none;
      pointer-events: none;
    }
    div {
      display: flex;
      flex-direction: column;
      gap: var(--space-2);
      align-items: center;
    }
    .bottom {
      justify-content: flex-end;
    }
    p {
      max-width: 26rem;
      margin: 0;
      padding: var(--space-2) var(--space-3);
      border: 1px solid rgb(255 255 255 / 30%);
      border-radius: var(--radius-m);
      background: var(--color-dark-raised);
      box-shadow: var(--shadow-2);
      color: var(--color-on-dark);
      font-size: var(--text-s);
      line-height: 1.3;
      text-align: center;
      overflow-wrap: anywhere;
      animation: appear var(--calm) var(--ease);
    }
    /* Covers the whole title, since half of it would seem to belong to the message. */
    .top p {
      display: grid;
      align-content: center;
      box-sizing: border-box;
      width: min(100%, 26rem);
      min-height: var(--touch);
    }
    @keyframes appear {
      from {
        opacity: 0;
        transform: translateY(-8px);
      }
    }
  `
}

let toasts: Toasts | undefined

declare global {
  interface HTMLElementTagNameMap {
    'app-toasts': Toasts
  }
}
