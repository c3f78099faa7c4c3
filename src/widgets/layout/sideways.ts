import { css } from 'lit'

/**
 * Styles for what learners swipe; otherwise browsers take a swipe to the right as a step back. Scrollers in
 * it need `touch-action: var(--pans, auto)` too, or `keepSwipes` if they can be moved sideways.
 */
export const swiped = css`
  --pans: pan-y pinch-zoom;
  touch-action: var(--pans);
`

const isWide = (part: EventTarget): part is Element =>
  part instanceof Element &&
  part.scrollWidth > part.clientWidth &&
  /auto|scroll/.test(getComputedStyle(part).overflowX)

/** The innermost element under the finger that can be moved sideways, up to the one that listens. */
export function wideUnder(event: Event) {
  const path = event.composedPath()
  return path.slice(0, path.indexOf(event.currentTarget!) + 1).find(isWide)
}

/** Lets a finger move what is too wide, but not the page behind it, once it can't be moved any further. */
export function keepSwipes(place: HTMLElement) {
  let start: Touch | undefined
  const begin = (event: TouchEvent) => {
    start = event.touches[0]
  }
  const move = (event: TouchEvent) => {
    const [finger, second] = event.touches
    if (!start || !finger || second || !getComputedStyle(place).getPropertyValue('--pans')) return
    const way = finger.clientX - start.clientX
    if (Math.abs(way) <= Math.abs(finger.clientY - start.clientY)) return
    const wide = wideUnder(event)
    if (event.cancelable && !(wide && canMove(wide, way))) event.preventDefault()
  }
  place.addEventListener('touchstart', begin, { passive: true })
  place.addEventListener('touchmove', move, { passive: false })
}

function canMove(wide: Element, way: number) {
  const { clientWidth, scrollLeft, scrollWidth } = wide
  const isBack = way > 0 === (getComputedStyle(wide).direction === 'ltr')
  // In texts that are written to the left, the position is negative.
  const moved = Math.abs(scrollLeft)
  return isBack ? moved > 0 : moved < scrollWidth - clientWidth - 1
}
