/** Tells what was tapped or chosen, through every shadow root up to the activity. */
export function tell(element: HTMLElement, name: string, detail?: unknown) {
  element.dispatchEvent(new CustomEvent(name, { detail, bubbles: true, composed: true }))
}
