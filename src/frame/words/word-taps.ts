import { html, nothing, type ReactiveController } from 'lit'
import { LanguageId } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { tagOf } from '../../../shared/texts/languages'
import { hasDictionary } from '../../core/settings'
import { ui } from '../../core/ui'
import { player } from '../../data/media/player'
import { network } from '../../device/network'
import '../../widgets/controls/icon-button'
import { putOnTop } from '../../widgets/dialogs/top-layer'
import { fill } from '../../widgets/tell'
import { fetched } from '../missing-part'
import type { View } from '../view'
import type { WordPopup } from './word-popup'
import type { Word } from './words'

/** A longer movement, in pixels, is scrolling and not a tap. */
const slipPx = 10

/**
 * Answers, and cards that turn over, have the attribute `data-answer`. Even a tap beside their words does
 * nothing, so that nobody answers by accident. Buttons on such a card still work.
 */
function isAnswer(event: Event) {
  const elements = event.composedPath().filter(node => node instanceof HTMLElement)
  const tapped = elements.find(
    ({ dataset, localName }) => localName === 'button' || 'answer' in dataset,
  )
  return tapped !== undefined && 'answer' in tapped.dataset
}

async function loadParts() {
  const [parts] = await Promise.all([import('./word-parts'), import('./word-list')])
  return parts
}

/**
 * The dictionary of a view. While it is turned on, a tap on a word shows its translation and does
 * nothing else. The arrow keys move from word to word, and answers can still be given with keys.
 */
export class WordTaps implements ReactiveController {
  private isOn = false
  private pressed?: PointerEvent
  private parts?: typeof import('./word-parts')
  private popup?: WordPopup
  /** All visible words, for the keyboard and screen readers. */
  private words: readonly Word[] = []
  private readonly watcher = new MutationObserver(() => this.collect())

  constructor(
    private readonly view: View,
    private readonly language: () => number = () => LanguageId.english,
  ) {
    view.addController(this)
    view.addEventListener('pointerdown', this.press, { capture: true })
    view.addEventListener('pointerup', this.release, { capture: true })
    view.addEventListener('click', this.swallow, { capture: true })
  }

  /** The button for the view's header. */
  button() {
    return html`<app-icon-button
      icon="dictionary"
      label=${text('dictionary')}
      style=${this.isOn ? '--icon-fill: none; border-radius: 50%; background: var(--color-action)' : ''}
      .pressed=${this.isOn}
      @click=${this.toggle}
    ></app-icon-button>
    ${
      this.isOn
        ? html`<app-word-list
            lang=${tagOf(this.language())}
            .words=${this.words}
            @word=${({ detail }: CustomEvent<Word>) => this.look(detail)}
            @walk=${() => this.popup?.remove()}
            @close=${this.close}
          ></app-word-list>`
        : nothing
    }`
  }

  hostDisconnected() {
    this.popup?.remove()
    this.watcher.disconnect()
  }

  private readonly toggle = async ({ detail }: MouseEvent) => {
    if (this.isOn) return this.turn(false)
    const from = this.language()
    const isReady = hasDictionary(from)
    // Also while the parts are loading, a tap gives no answer.
    if (isReady) this.turn(true)
    const parts = await this.load()
    if (!parts) return this.turn(false)
    if (isReady ? !this.isOn : !(await parts.chooseLanguage(from))) return
    this.turn(true)
    ui.toast(text('tapWords'))
    parts.fetchDictionary().catch(error => {
      console.warn(error)
      if (!network.isOnline) ui.toast(text('offlineMode'))
    })
    // `detail` is 0 if the button was pressed with the keyboard; then the first word is focused.
    if (detail > 0) return
    await this.view.updateComplete
    this.view.renderRoot.querySelector('app-word-list')?.focusWord()
  }

  private async load() {
    this.parts ??= await fetched(loadParts)
    return this.parts
  }

  private turn(isOn: boolean) {
    this.isOn = isOn
    this.view.style.setProperty('--word-line', isOn ? 'underline' : '')
    if (isOn) return this.collect()
    this.watcher.disconnect()
    this.view.requestUpdate()
  }

  /** Collects the visible words, and again after each change of the text or its visibility. */
  private collect() {
    this.watcher.disconnect()
    const changes = {
      childList: true,
      characterData: true,
      subtree: true,
      attributeFilter: ['class'],
    }
    const watch = (root: Node) => this.watcher.observe(root, changes)
    this.words = this.parts?.wordsWithin(this.view.renderRoot, watch) ?? []
    this.view.requestUpdate()
  }

  /** Closes the translation if one is open, or else the dictionary. */
  private readonly close = () => {
    if (this.popup?.isConnected) return this.popup.remove()
    this.view.renderRoot.querySelector<HTMLElement>('[icon="dictionary"]')?.focus()
    this.turn(false)
  }

  private readonly press = (event: PointerEvent) => {
    this.pressed = event
  }

  private readonly release = (event: PointerEvent) => {
    const { pressed } = this
    const isTap =
      pressed &&
      Math.hypot(event.clientX - pressed.clientX, event.clientY - pressed.clientY) < slipPx
    const found = this.isOn && isTap ? this.parts?.wordAt(event) : undefined
    if (found) void this.look(found)
  }

  /** The word may be part of a button, which must not be pressed. Keys press what has the focus. */
  private readonly swallow = (event: MouseEvent) => {
    const isKey = event.detail === 0
    if (!this.isOn || isKey || !(isAnswer(event) || this.parts?.wordAt(event))) return
    event.preventDefault()
    event.stopPropagation()
  }

  private async look({ text: word, range }: Word) {
    const parts = await this.load()
    if (!parts || !this.isOn) return
    const { keepWord, translate, WordPopup } = parts
    this.popup?.remove()
    const place = range.getClientRects()[0] ?? range.getBoundingClientRect()
    const { font } = getComputedStyle(range.startContainer.parentElement!)
    const from = this.language()
    const popup = fill(new WordPopup(), { word, language: from, place, font })
    this.popup = popup
    putOnTop(popup)
    void player.play({ text: word, languageId: from })
    // If another word is tapped meanwhile, this popup is closed.
    try {
      for await (const card of translate(word, from)) {
        if (!popup.meanings) void keepWord(card).catch(console.warn)
        popup.meanings = [card.backText, ...card.backTexts]
      }
    } catch (error) {
      console.warn(error)
    }
    popup.meanings ??= []
  }
}
