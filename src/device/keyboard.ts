export const keyboard = {
  /** Closes the on-screen keyboard by removing the focus from the text field. */
  hide() {
    let focused = document.activeElement
    while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
    if (focused instanceof HTMLElement && focused !== document.body) focused.blur()
  },
}
