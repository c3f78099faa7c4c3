/*
 * Blocks the page behind one modal dialog that short loads and long jobs share. Starting either
 * stores its message and adds a caller to `loads` or `jobs`; `show` then works out from both, and
 * from the stored texts, whether the layer exists and what it says. The layer opens its dialog
 * after its first render and closes it in `leave`.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { Button } from '../controls/button'
import { Callers } from './callers'
import '../signs/dots'
import { toast } from './toast'

const loads = new Callers(show, 20_000)
const jobs = new Callers(show)

let words = ''
let status = ''
let layer: LoadingLayer | undefined

/**
 * Blocks the page until the returned function is called, for at most 20 s. Shows three dots, unless the
 * button that was tapped already shows that the page is waiting.
 */
export function showLoading(message = '') {
  words = message
  return loads.add()
}

/**
 * Darkens the page during a long task, such as a download. `say` updates the message, and only `end`
 * closes it. The loading dots are hidden meanwhile.
 */
export function startJob(message = '') {
  status = message
  const end = jobs.add()
  const say = (message: string) => {
    // Only the text changes here and `jobs` stays as it is, so `show` has to be called by hand.
    status = message
    show()
  }
  return { say, end }
}

export function isJobRunning() {
  return jobs.any
}

function show() {
  // The layer stays while either kind still has a caller. Forgetting it afterwards matters as much
  // as removing it: `firstUpdated` runs once per element, so a reused layer would not open its
  // dialog again.
  if (!loads.any && !jobs.any) {
    layer?.leave()
    layer = undefined
    return
  }
  layer ??= document.body.appendChild(document.createElement('app-loading-layer'))
  layer.job = jobs.any
  // The text of a job goes first. With `words` 'Wait' and `status` '40 %', the layer says '40 %',
  // then 'Wait' again if the job ends while a load still runs.
  layer.message = jobs.any ? status : words
}

@customElement('app-loading-layer')
export class LoadingLayer extends LitElement {
  @property({ type: Boolean }) job = false
  @property() message = ''

  private endToast = () => {}

  protected override render() {
    // With no job, no message and a busy button, only the box is hidden; the open dialog still
    // blocks the page.
    const isShown = this.job || this.message !== '' || !Button.isAnyBusy
    return html`<dialog
      closedby="none"
      class=${this.job ? 'job' : 'dots'}
      aria-label=${this.message || text('loading')}
      tabindex="-1"
      @cancel=${(event: Event) => event.preventDefault()}
      @click=${this.tell}
    >
      <div ?hidden=${!isShown}>
        ${this.job ? html`<i class="ring"></i>` : html`<app-dots></app-dots>`}
        ${this.message ? html`<p role="status">${this.message}</p>` : nothing}
      </div>
    </dialog>`
  }

  /**
   * A repeated tap replaces the toast, since `toast` drops an earlier one with the same text and
   * position. So it is enough to keep the latest function for `leave`.
   */
  private tell() {
    if (!this.job) this.endToast = toast(text('loading'))
  }

  protected override firstUpdated() {
    this.renderRoot.querySelector('dialog')?.showModal()
  }

  /** Closes the dialog before removing it, so that the browser restores the focus. */
  leave() {
    this.endToast()
    this.renderRoot.querySelector('dialog')?.close()
    this.remove()
  }

  /**
   * The 150 ms delay keeps short waits from flashing, and `both` holds the opacity at 0 meanwhile.
   * The box is matched by `div:not([hidden])` because `display: grid` on a plain `div` would
   * override `hidden`.
   */
  static override styles = css`
    dialog {
      box-sizing: border-box;
      display: grid;
      place-items: center;
      width: 100%;
      max-width: none;
      height: 100dvh;
      max-height: none;
      padding: var(--space-5);
      border: 0;
      outline: 0;
      background: none;
      color: var(--color-text);
    }
    dialog::backdrop {
      background: none;
    }
    /* What lies below the dots steps back. */
    .dots:has(div:not([hidden])) {
      background: rgb(248 246 242 / 55%);
      animation: appear var(--calm) 150ms both;
    }
    .job {
      background: rgb(19 23 49 / 92%);
      color: var(--color-on-dark);
    }
    div:not([hidden]) {
      display: grid;
      justify-items: center;
      gap: var(--space-4);
      animation: appear var(--calm) 150ms both;
    }
    .dots div {
      gap: var(--space-1);
      padding: var(--space-3) var(--space-4);
      border-radius: var(--radius-m);
      background: var(--color-surface);
      box-shadow: var(--shadow-2);
    }
    p {
      max-width: 20rem;
      margin: 0;
      text-align: center;
    }
    .ring {
      width: 64px;
      height: 64px;
      border: 5px solid rgb(255 255 255 / 20%);
      border-top-color: var(--color-theme);
      border-radius: 50%;
      animation: turn 1.1s linear infinite;
    }
    @keyframes appear {
      from {
        opacity: 0;
      }
    }
    @keyframes turn {
      to {
        transform: rotate(1turn);
      }
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-loading-layer': LoadingLayer
  }
}
