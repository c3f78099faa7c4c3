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
/** In pixels. Whoever has scrolled less still reads the end. */
const nearEnd = 40

type Edge = 'top' | 'bottom'

/**
 * Keeps the visible rows in place while rows are added or grow above them. If the end is visible, it
 * stays visible, so that new rows appear at once.
 */
export class HeldPlace {
  private isAtEnd = true
  /** In pixels, from the visible area to the end of the content. */
  private left = 0
  private newest?: Element | null
  private height = 0
  /** The first visible row, and the position of one of its edges within the content. */
  private row?: Element
  private edge: Edge = 'top'
  private position = 0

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
    this.left = 0
    this.hold()
  }

  /** Shows a row at the top, and keeps it there. */
  goTo(row: Element) {
    this.isAtEnd = false
    this.scroller.scrollTop = this.positionOf(row, 'top') - roomAbove
    this.note()
  }

  end() {
    this.resizing.disconnect()
    this.scroller.removeEventListener('scroll', this.scrolled)
  }

  /** If the height has changed, `hold` runs later in the same frame. */
  private readonly scrolled = () => {
    const { height, scroller } = this
    if (scroller.scrollHeight === height) this.note()
    else if (scroller.scrollHeight > height) this.noteEnd(height)
  }

  private hold() {
    const { edge, isAtEnd, left, newest, position, row, scroller } = this
    if (isAtEnd) {
      const { clientHeight, scrollHeight } = scroller
      scroller.scrollTop = scrollHeight - clientHeight - (newest === this.newestRow() ? left : 0)
    } else if (row?.isConnected) scroller.scrollTop += this.positionOf(row, edge) - position
    this.note()
  }

  private note() {
    const { rows, scroller } = this
    const { scrollHeight, scrollTop } = scroller
    this.height = scrollHeight
    this.noteEnd(scrollHeight)
    this.newest = this.newestRow()
    const part = this.firstBelow(scrollTop, rows)
    this.row = part && this.firstBelow(scrollTop, part)
    if (!this.row) return
    // The oldest row may have its date or author above it, which go when older rows come.
    this.edge = this.row === rows.firstElementChild?.firstElementChild ? 'bottom' : 'top'
    this.position = this.positionOf(this.row, this.edge)
  }

  private noteEnd(height: number) {
    const { clientHeight, scrollTop } = this.scroller
    this.left = Math.max(height - clientHeight - scrollTop, 0)
    this.isAtEnd = this.left < nearEnd
  }

  private newestRow() {
    return this.rows.lastElementChild?.lastElementChild
  }

  /** The first element that ends below a position. Only a few are measured, since a chat may have thousands. */
  private firstBelow(position: number, { children }: Element) {
    let from = 0
    let to = children.length
    while (from < to) {
      const middle = (from + to) >> 1
      const element = children[middle]!
      if (this.positionOf(element, 'bottom') > position) to = middle
      else from = middle + 1
    }
    return children[from]
  }

  private positionOf(element: Element, edge: Edge) {
    const { scroller } = this
    const fromTop = element.getBoundingClientRect()[edge] - scroller.getBoundingClientRect().top
    return fromTop + scroller.scrollTop
  }
}
