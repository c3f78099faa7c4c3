import { css } from 'lit'

/** The look of an element whose pages lie side by side, to be swiped. */
export const pagerLook = css`
  display: flex;
  overflow: auto hidden;
  overscroll-behavior-x: contain;
  scroll-snap-type: x mandatory;
  scrollbar-width: none;
`

/** The look of each page in it. */
export const pageLook = css`
  flex: 0 0 100%;
  min-width: 0;
  overflow: hidden auto;
  scroll-snap-align: start;
  scroll-snap-stop: always;
`

/** The position of the page that shows, or most of it. */
export const shownPage = ({ clientWidth, scrollLeft }: HTMLElement) =>
  Math.round(scrollLeft / (clientWidth || 1))

export const scrollToPage = (pager: HTMLElement, position: number, behavior: ScrollBehavior) =>
  pager.scrollTo({ left: position * pager.clientWidth, behavior })
