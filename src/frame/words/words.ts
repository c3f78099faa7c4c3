import { findWords } from '../../../shared/basics/find-words'
import { wordForm } from '../../../shared/basics/words'

/** A word of a text on the screen. */
export interface Word {
  readonly text: string
  readonly range: Range
}

function* wordsOf(element: Element): Generator<Word> {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    for (const { word: text, index } of findWords(node.nodeValue!, wordForm)) {
      const range = document.createRange()
      range.setStart(node, index)
      range.setEnd(node, index + text.length)
      yield { text, range }
    }
  }
}

/** All texts of the content and of other people are rendered by this element, or marked with the attribute `data-words`. */
const isMarkup = (node: EventTarget) => node instanceof Element && node.localName === 'app-markup'
const isMarked = (node: EventTarget) => node instanceof HTMLElement && 'words' in node.dataset

/** The word at the position of a tap. */
export function wordAt(event: MouseEvent): Word | undefined {
  const path = event.composedPath()
  const [target] = path
  if (!path.some(node => isMarkup(node) || isMarked(node)) || !(target instanceof Element))
    return undefined
  const { clientX: x, clientY: y } = event
  for (const word of wordsOf(target)) {
    const places = [...word.range.getClientRects()]
    if (
      places.some(
        ({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
      )
    )
      return word
  }
  return undefined
}

/** Returns all visible words within a part of the page. Calls `visit` for each shadow root. */
export function wordsWithin(root: ParentNode & Node, visit: (root: Node) => void): Word[] {
  visit(root)
  return [...root.querySelectorAll('*')].flatMap(element => {
    const inside = element.shadowRoot
    if (!inside) return isMarked(element) ? [...wordsOf(element)].filter(isShown) : []
    if (!isMarkup(element)) return wordsWithin(inside, visit)
    visit(inside)
    const text = inside.querySelector('div')
    return text ? [...wordsOf(text)].filter(isShown) : []
  })
}

/**
 * Leaves out answers that only appear later, and the hidden text of formulas, which is only for screen
 * readers.
 */
const isShown = ({ range }: Word) =>
  getComputedStyle(range.startContainer.parentElement!).visibility === 'visible' &&
  range.getBoundingClientRect().width > 2
