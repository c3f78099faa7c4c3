import { css, html, LitElement, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'

export interface ToastOptions {
  /** Stays longer, for texts that take time to read. */
  long?: boolean
  position?: 'top' | 'centre' | 'bottom'
}

const positions = ['top', 'centre', 'bottom'] as const

interface ToastMessage {
  text: string
  position: (typeof positions)[number]
  time: number
}

/** Messages that come together stay together; a later one takes their place. */
const togetherMs = 500

/**
 * Reads a text aloud where a screen reader runs. Older browsers lack it; they watch the messages
 * themselves, but not while a dialog is open.
 */
const page = globalThis.document as (Document & { ariaNotify?(text: string): void }) | undefined

/**
 * Says something in a line that goes by itself and lies above everything, dialogs too. The returned function
 * takes it away earlier.
 */
export function toast(
  text: string,
  { long = false, position = 'top' }: ToastOptions = {},
): () => void {
  const message = { text, position, time: performance.now() }
  toasts ??= document.body.appendChild(document.createElement('app-toasts'))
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
    // Opened anew, the layer comes to the front of dialogs that opened since.
    if (this.matches(':popover-open')) this.hidePopover()
    this.showPopover()
  }

  drop(message: ToastMessage) {
    this.messages = this.messages.filter(other => other !== message)
    if (this.messages.length === 0 && this.matches(':popover-open')) this.hidePopover()
  }

  override connectedCallback() {
    super.connectedCallback()
    this.popover = 'manual'
  }

  protected override render() {
    return positions.map(
      position => html`<div class=${position} role=${page?.ariaNotify ? nothing : 'status'}>
        ${this.messages
          .filter(message => message.position === position)
          .map(message => html`<p>${message.text}</p>`)}
      </div>`,
    )
  }

  static override styles = css`
    :host(:popover-open) {
      position: fixed;
      inset: 0;
      display: grid;
      grid-template-rows: 1fr auto 1fr;
      width: auto;
      height: auto;
      /* Over the header: what a message speaks of lies below it. */
      padding: calc(var(--safe-top) + var(--space-1)) var(--space-4)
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
      padding: var(--space-3) var(--space-4);
      border: 1px solid rgb(255 255 255 / 30%);
      border-radius: var(--radius-m);
      background: var(--color-dark-raised);
      box-shadow: var(--shadow-2);
      color: var(--color-on-dark);
      font-size: var(--text-s);
      line-height: 1.4;
      text-align: center;
      overflow-wrap: anywhere;
      animation: appear var(--calm) var(--ease);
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
