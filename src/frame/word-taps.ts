/*
 * Turns taps on words into translations for the view that owns the controller. A pointerdown is
 * remembered, the pointerup decides whether it was a tap on a word and opens a popup, and the
 * click that follows is swallowed. Both steps ask `wordAt`, which compares the position with the
 * boxes of the words. All of this depends on one flag, which the header button switches.
 */
import { html, type ReactiveController } from 'lit'
import { ui } from '../core/ui'
import { hasDictionary, keepWord, translate } from '../data/dictionary'
import { player } from '../data/media/player'
import { LanguageId } from '../model/codes'
import { text } from '../texts'
import '../widgets/icon-button'
import { fill } from '../widgets/tell'
import { WordPopup } from '../widgets/word-popup'
import type { View } from './view'

/** Further than this the finger scrolls. */
const slipPx = 10

/**
 * A view's dictionary. While it is switched on, a tap on a word of any text says what it means in the
 * learner's language, and nothing else follows from the tap.
 */
export class WordTaps implements ReactiveController {
  private isOn = false
  private pressed?: PointerEvent
  private popup?: WordPopup

  constructor(private readonly view: View) {
    view.addController(this)
    // Capturing on the view runs these handlers before those of the elements inside it, so
    // `swallow` can stop a click before a button receives it.
    view.addEventListener('pointerdown', this.press, { capture: true })
    view.addEventListener('pointerup', this.release, { capture: true })
    view.addEventListener('click', this.swallow, { capture: true })
  }

  /** For the view's header. */
  button() {
    return html`<app-icon-button
      icon="dictionary"
      label=${text('dictionary')}
      style=${this.isOn ? '--icon-fill: none; border-radius: 50%; background: var(--color-action)' : ''}
      .pressed=${this.isOn}
      @click=${this.toggle}
    ></app-icon-button>`
  }

  hostDisconnected() {
    // The popup hangs on `document.body`, so it wouldn't disappear together with the view.
    this.popup?.remove()
  }

  private readonly toggle = () => {
    if (!hasDictionary()) return ui.toast(text('dictionaryLanguageUnsupported'))
    this.isOn = !this.isOn
    if (this.isOn) ui.toast(text('tapWords'))
    this.view.style.setProperty('--word-line', this.isOn ? 'underline dotted #f36731 1px' : '')
    this.view.requestUpdate()
  }

  private readonly press = (event: PointerEvent) => {
    this.pressed = event
  }

  private readonly release = (event: PointerEvent) => {
    const { pressed } = this
    // Moving by 6 and 7 pixels gives about 9.2, a tap; 6 and 8 give exactly 10, which no longer is
    // one.
    const isTap =
      pressed &&
      Math.hypot(event.clientX - pressed.clientX, event.clientY - pressed.clientY) < slipPx
    const found = this.isOn && isTap ? wordAt(event) : undefined
    if (found) void this.look(found)
  }

  /** The word may stand on a button. */
  private readonly swallow = (event: MouseEvent) => {
    if (!this.isOn || !wordAt(event)) return
    event.preventDefault()
    event.stopPropagation()
  }

  private async look({ word, place, font }: Found) {
    this.popup?.remove()
    // The local `popup` keeps a late translation with its own word, even if `this.popup` has been
    // replaced meanwhile.
    const popup = fill(new WordPopup(), { word, place, font })
    this.popup = popup
    document.body.append(popup)
    void player.play({ text: word, languageId: LanguageId.english })
    const card = await translate(word)
    // An older word stays closed.
    popup.meanings = card ? [card.backText, ...card.backTexts] : []
    if (card) await keepWord(card).catch(console.warn)
  }
}

interface Found {
  word: string
  place: DOMRect
  font: string
}

/** The word of a text under the finger. */
function wordAt(event: MouseEvent): Found | undefined {
  // The innermost node comes from the path because `event.target` names only the outer host once
  // the event has crossed a shadow root.
  const path = event.composedPath()
  const [target] = path
  const isText = path.some(node => node instanceof Element && node.localName === 'app-markup')
  if (!isText || !(target instanceof Element)) return undefined
  const texts = document.createTreeWalker(target, NodeFilter.SHOW_TEXT)
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    // A match needs at least one letter: "don't" and "3rd" are words, "42" is not.
    for (const match of node.nodeValue!.matchAll(
      /[\p{L}\p{M}\p{N}'’-]*\p{L}[\p{L}\p{M}\p{N}'’-]*/gu,
    )) {
      const range = document.createRange()
      range.setStart(node, match.index)
      range.setEnd(node, match.index + match[0].length)
      // A word broken across two lines has one box per line; the one under the finger becomes the
      // place.
      const place = [...range.getClientRects()].find(
        ({ left, right, top, bottom }) =>
          event.clientX >= left &&
          event.clientX <= right &&
          event.clientY >= top &&
          event.clientY <= bottom,
      )
      if (place) return { word: match[0], place, font: getComputedStyle(node.parentElement!).font }
    }
  }
  return undefined
}
