import { css } from 'lit'

/**
 * Styles for an element with pages side by side, which can be swiped. Chromium before 121 and Safari before
 * 18.2 don't know `scrollbar-width`, so its `::-webkit-scrollbar` must be hidden too.
 */
export const pagerLook = css`
  display: flex;
  overflow: auto hidden;
  overscroll-behavior-x: contain;
  scroll-snap-type: x mandatory;
  scrollbar-width: none;
`

/** Styles for each page. */
export const pageLook = css`
  flex: 0 0 100%;
  min-width: 0;
  overflow: hidden auto;
  scroll-snap-align: start;
  scroll-snap-stop: always;
`

/** The index of the visible page, or of the one that is visible for the most part. */
export const shownPage = ({ clientWidth, scrollLeft }: HTMLElement) =>
  Math.round(scrollLeft / (clientWidth || 1))

export const scrollToPage = (pager: HTMLElement, position: number, behavior: ScrollBehavior) =>
  pager.scrollTo({ left: position * pager.clientWidth, behavior })
