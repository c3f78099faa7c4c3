/** The nearest ancestor that scrolls vertically, even outside the shadow root. */
export function scrollerOf(element: Element): Element {
  let node: Element | null = element
  while (node) {
    if (/auto|scroll/.test(getComputedStyle(node).overflowY)) return node
    const root = node.getRootNode()
    node =
      node.assignedSlot ?? node.parentElement ?? (root instanceof ShadowRoot ? root.host : null)
  }
  return document.documentElement
}

/** In pixels; less than the gap between rows. */
const roomAbove = 8

/**
 * Keeps the visible rows in place while rows are added or grow above them. If the end is visible, it
 * stays visible, so that new rows appear at once.
 */
export class HeldPlace {
  private isAtEnd = true
  private height = 0
  /** The first visible row, and its position within the content. */
  private row?: Element
  private top = 0

  private readonly resizing = new ResizeObserver(() => this.hold())

  constructor(
    private readonly scroller: Element,
    /** Its children are parts of the list, which hold the rows. */
    readonly rows: Element,
    /** Holds the rows and what stands above them. */
    content: Element,
  ) {
    this.resizing.observe(rows)
    this.resizing.observe(content)
    this.resizing.observe(scroller)
    scroller.addEventListener('scroll', this.scrolled)
  }

  goToEnd() {
    this.isAtEnd = true
    this.hold()
  }

  /** Shows a row at the top, and keeps it there. */
  goTo(row: Element) {
    this.isAtEnd = false
    this.scroller.scrollTop = this.topOf(row) - roomAbove
    this.note()
  }

  end() {
    this.resizing.disconnect()
    this.scroller.removeEventListener('scroll', this.scrolled)
  }

  /** If the height has changed, `hold` runs first, in the same frame. */
  private readonly scrolled = () => {
    if (this.scroller.scrollHeight === this.height) this.note()
  }

  private hold() {
    const { scroller, row } = this
    if (this.isAtEnd) scroller.scrollTop = scroller.scrollHeight
    else if (row?.isConnected) scroller.scrollTop += this.topOf(row) - this.top
    this.note()
  }

  private note() {
    const { scroller } = this
    const { clientHeight, scrollHeight, scrollTop } = scroller
    this.height = scrollHeight
    this.isAtEnd = scrollHeight - clientHeight - scrollTop < 40
    const part = this.firstBelow(scrollTop, this.rows)
    this.row = part && this.firstBelow(scrollTop, part)
    if (this.row) this.top = this.topOf(this.row)
  }

  /** The first element that ends below a position. Only a few are measured, since a chat may have thousands. */
  private firstBelow(position: number, { children }: Element) {
    let from = 0
    let to = children.length
    while (from < to) {
      const middle = (from + to) >> 1
      const element = children[middle]!
      if (this.topOf(element) + element.getBoundingClientRect().height > position) to = middle
      else from = middle + 1
    }
    return children[from]
  }

  private topOf(row: Element) {
    const { scroller } = this
    return (
      row.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop
    )
  }
}
