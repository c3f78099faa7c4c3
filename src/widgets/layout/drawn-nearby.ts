import { noChange } from 'lit'
import { AsyncDirective } from 'lit/async-directive.js'
import { directive, type ElementPart } from 'lit/directive.js'

/** The width at which an element had the height that is kept for it. */
const widths = new WeakMap<Element, number>()

const sizes = new ResizeObserver(entries => {
  for (const { contentRect, target } of entries) {
    const { height, width } = contentRect
    if (!width) continue
    const { style } = target as HTMLElement
    if (widths.has(target) && widths.get(target) !== width) {
      // Not at once, since that would change sizes which were just told.
      requestAnimationFrame(() => measureAgain(target as HTMLElement))
      continue
    }
    widths.set(target, width)
    style.setProperty('contain-intrinsic-block-size', `auto ${height}px`)
    style.setProperty('content-visibility', 'auto')
  }
})

function forget(element: HTMLElement) {
  widths.delete(element)
  element.style.removeProperty('content-visibility')
}

function measureAgain(element: HTMLElement) {
  forget(element)
  sizes.unobserve(element)
  sizes.observe(element)
}

/**
 * Lets the browser lay out and draw a part of a long list only while it is near the visible area:
 * `<div ${drawnNearby()}>`. It is measured first, so that nothing moves. The browser still finds its text, and the
 * keyboard and screen readers reach it.
 */
class DrawnNearby extends AsyncDirective {
  private element?: HTMLElement

  override render() {
    return noChange
  }

  override update({ element }: ElementPart) {
    if (!this.element) sizes.observe(element)
    this.element = element as HTMLElement
    return noChange
  }

  protected override disconnected() {
    const element = this.element!
    sizes.unobserve(element)
    forget(element)
  }

  protected override reconnected() {
    sizes.observe(this.element!)
  }
}

export const drawnNearby = directive(DrawnNearby)
