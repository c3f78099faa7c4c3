/** Older browsers don't have these. */
interface WithPopover {
  popover: string | null
  showPopover(): void
  hidePopover(): void
}

/** Shows an element in front of everything, including dialogs. Call it again after a dialog has opened. */
export function putOnTop(element: HTMLElement) {
  if (!('popover' in element)) return putInDialog(element)
  if (!element.isConnected) document.body.append(element)
  const layer = element as HTMLElement & WithPopover
  // With `auto`, the browser would close the element because of the same tap that opened it.
  layer.popover = 'manual'
  if (layer.matches(':popover-open')) layer.hidePopover()
  layer.showPopover()
}

/** In browsers without popovers, only the content of the topmost dialog isn't covered by it. */
function putInDialog(element: HTMLElement) {
  const dialogs = [...document.body.children].flatMap(
    ({ shadowRoot }) => shadowRoot?.querySelector('dialog[open]') ?? [],
  )
  const place = dialogs.at(-1) ?? document.body
  if (element.parentNode !== place) place.append(element)
}
