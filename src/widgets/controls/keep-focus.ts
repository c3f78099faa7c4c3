import type { ReactiveControllerHost } from 'lit'

type Host = ReactiveControllerHost & { readonly renderRoot: HTMLElement | DocumentFragment }

/**
 * When the focused button disappears because something else takes its place, the focus goes there and not
 * to the page. Mark the new element with `tabindex="-1"`.
 */
export function keepFocus(host: Host) {
  let focused: Element | null = null
  host.addController({
    hostUpdate() {
      focused = host.renderRoot ? (host.renderRoot as ShadowRoot).activeElement : null
    },
    hostUpdated() {
      if (focused && !focused.isConnected) {
        host.renderRoot.querySelector<HTMLElement>('[tabindex="-1"]')?.focus()
      }
    },
  })
}
