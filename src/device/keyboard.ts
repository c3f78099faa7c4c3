export const keyboard = {
  /** Takes the focus from the text box, which closes the on-screen keyboard everywhere. */
  hide() {
    let focused = document.activeElement
    while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
    if (focused instanceof HTMLElement && focused !== document.body) focused.blur()
  },
}
