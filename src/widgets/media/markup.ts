import { css, html, LitElement, type PropertyValues } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { isMath } from '../../../shared/basics/is-math'
import { isDrawable, plainText, shortText, withoutTags } from '../../../shared/basics/plain-text'
import { within } from '../../../shared/basics/within'
import { rightToLeft } from '../../../shared/texts'
import { keepMedia, mediaSource } from '../../data/media/files'
import { cutLines } from '../layout/cut-lines'
import { keepSwipes } from '../layout/sideways'
import { highlight } from './highlight'
import { loadTypesetter } from './typesetter'

/** How long formulas may take, on a connection that hangs, until the learner sees their source. */
const timeoutMs = 8000

let sanitise: typeof import('./sanitise').sanitise | undefined

/**
 * Makes the text safe to show. Most questions are plain text, so the first one doesn't wait for what
 * HTML needs, or a text from right to left.
 */
function contentOf(text: string, language: string) {
  if (!isDrawable(text)) return plain(shortText(text))
  const isPlain = !/[<&]/.test(text) && !(language && rightToLeft.test(text))
  return isPlain ? plain(text) : sanitise?.(text, isMath(text) ? '' : language)
}

function plain(text: string) {
  const content = new DocumentFragment()
  content.append(text)
  return content
}

/**
 * Underlines the words while they can be tapped for a translation. Older Safari drops a whole declaration that
 * has more than the line.
 */
export const wordLine = css`
  text-decoration-line: var(--word-line, none);
  text-decoration-style: dotted;
  text-decoration-color: #f36731;
  text-decoration-thickness: 1px;
  text-underline-offset: 3px;
`

const areOther = (words: readonly string[], before: readonly string[] = []) =>
  words.length !== before.length || words.some((word, index) => word !== before[index])

/**
 * Shows HTML of the content or of people, after removing anything unsafe, and renders formulas. The attribute `lang`
 * says in which language it is, if that is known.
 * `updateComplete` waits for the formulas, so that the size can be measured.
 */
@customElement('app-markup')
export class Markup extends LitElement {
  @property() text = ''
  /** Words to highlight in the text. Another list with the same words doesn't draw the text again. */
  @property({ attribute: false, hasChanged: areOther }) highlight: readonly string[] = []
  /** Cuts the text after five lines. */
  @property({ type: Boolean, reflect: true }) brief = false

  @query('div') private place!: HTMLElement

  private keepsSwipes = false
  private drawing?: Promise<unknown>
  private typesetting?: Promise<void>

  protected override render() {
    return html`<div class=${this.brief ? 'cut' : ''} dir="auto"></div>`
  }

  protected override updated(changed: PropertyValues<this>) {
    if (!changed.has('text') && !changed.has('highlight')) return
    const content = contentOf(this.text, this.lang)
    if (content) this.show(content)
    else this.drawing = this.showLater()
  }

  /** The text as it is said, with formulas in words. Waits until they are drawn, however long that takes. */
  async said() {
    await this.updateComplete
    await this.typesetting
    const copy = this.place.cloneNode(true) as HTMLElement
    for (const formula of copy.querySelectorAll('mjx-container')) {
      formula.replaceWith(formula.querySelector('math')?.getAttribute('aria-label') ?? '')
    }
    return plainText(copy.innerHTML)
  }

  private async showLater() {
    try {
      ;({ sanitise } = await import('./sanitise'))
    } catch (error) {
      console.error(error)
    }
    this.show(contentOf(this.text, this.lang) ?? plain(withoutTags(this.text)))
    await this.drawing
  }

  private show(content: DocumentFragment) {
    highlight(content, this.highlight)
    const isWide = isMath(this.text) || content.querySelector('table') !== null
    this.place.classList.toggle('wide', isWide)
    if (isWide && !this.keepsSwipes) keepSwipes(this.place)
    this.keepsSwipes ||= isWide
    const pictures = [...content.querySelectorAll('img')].map(showFromDevice)
    this.place.replaceChildren(content)
    const formulas = isMath(this.text) ? this.drawFormulas() : undefined
    this.drawing = Promise.all([formulas, ...pictures])
  }

  protected override async getUpdateComplete() {
    const result = await super.getUpdateComplete()
    await this.drawing
    return result
  }

  /** If the typesetter can't be loaded, or takes too long, the formula's source is visible. */
  private async drawFormulas() {
    const content = document.createElement('span')
    content.append(...this.place.childNodes)
    this.place.append(content)
    content.className = 'waiting'
    this.typesetting = this.typeset(content)
    await within(timeoutMs, this.typesetting, undefined)
    content.className = ''
  }

  private async typeset(content: HTMLElement) {
    try {
      const typesetter = await loadTypesetter()
      if (!content.isConnected) return
      const root = this.renderRoot as ShadowRoot
      if (!root.adoptedStyleSheets.includes(typesetter.styles)) {
        root.adoptedStyleSheets.push(typesetter.styles)
      }
      await typesetter.typeset(content)
    } catch (error) {
      console.error(error)
    }
  }

  static override styles = [
    cutLines,
    css`
    :host {
      display: flow-root;
      min-width: 0;
      overflow-wrap: anywhere;
      ${wordLine}
    }
    /* Letters of many languages reach out of their line. */
    div {
      margin-block: -0.5em;
      padding-block: 0.5em;
      overflow: auto hidden;
      touch-action: var(--pans, auto);
    }
    /* Each line has a direction of its own. */
    :is(div, h3, li, p, td, th) {
      unicode-bidi: plaintext;
    }
    /* May be too wide, so that it has to be moved sideways. */
    .wide {
      touch-action: auto;
    }
    :host([brief]) div {
      --lines: 5;
      max-height: 7.5em;
      line-height: 1.5;
    }
    .waiting {
      visibility: hidden;
    }
    /* Shows a placeholder if formulas take long. */
    div:has(> .waiting) {
      border-radius: var(--radius-s);
      animation: wait 1.2s 0.4s ease-in-out infinite alternate;
    }
    @keyframes wait {
      to {
        background: var(--color-sunken);
      }
    }
    img,
    video,
    iframe {
      max-width: 100%;
      border-radius: var(--radius-s);
    }
    img,
    video {
      height: auto;
    }
    iframe {
      width: 100%;
      aspect-ratio: 16 / 9;
      border: 0;
    }
    table {
      display: block;
      max-width: 100%;
      margin-bottom: 0.75em;
      overflow: auto;
      border-collapse: collapse;
    }
    td,
    th {
      padding: var(--space-1) var(--space-2);
      border: 1px solid var(--color-line);
    }
    p {
      margin: 0 0 0.75em;
    }
    h3 {
      margin: 1.25em 0 0.4em;
      line-height: var(--line-tight);
    }
    p:last-child,
    table:last-child {
      margin-bottom: 0;
    }
    ul,
    ol {
      margin: 0.5em 0;
      padding-left: 1.5em;
    }
    a {
      color: var(--color-action);
    }
    mark {
      background: none;
      color: var(--color-action);
      font-weight: var(--weight-bold);
    }
  `,
  ]
}

/** Uses the copy on the device, if there is one. Otherwise the picture is stored for next time. */
async function showFromDevice(picture: HTMLImageElement) {
  const address = picture.getAttribute('src')
  if (!address) return
  picture.removeAttribute('src')
  picture.addEventListener('load', () => keepMedia(address).catch(console.warn), { once: true })
  picture.src = await mediaSource(address)
}

declare global {
  interface HTMLElementTagNameMap {
    'app-markup': Markup
  }
}
