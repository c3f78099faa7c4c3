/**
 * An element that tells what was tapped or chosen in it. `tells` names each event with its detail;
 * it is a declaration alone: `declare readonly tells: { rate: undefined; open: Topic }`. What the
 * elements inside tell passes through, so their `tells` may be joined with `&`.
 */
interface Telling<T> extends HTMLElement {
  readonly tells: T
}

type Name<T> = keyof T & string
type Detail<D> = D extends undefined ? [] : [detail: D]

/** Tells it through every shadow root up to the activity. */
export function tell<T, N extends Name<T>>(
  element: Telling<T>,
  name: N,
  ...[detail]: Detail<T[N]>
) {
  element.dispatchEvent(new CustomEvent(name, { detail, bubbles: true, composed: true }))
}

/** Calls the handler with what the element, or one in it, tells until the signal ends. */
export function when<T, N extends Name<T>>(
  element: Telling<T>,
  name: N,
  handler: (detail: T[N]) => unknown,
  signal: AbortSignal,
) {
  const listener = (event: Event) => handler((event as CustomEvent<T[N]>).detail)
  element.addEventListener(name, listener, { signal })
}

/** Sets several properties of an element, and returns it. */
export const fill = <E extends HTMLElement>(element: E, properties: Partial<NoInfer<E>>): E =>
  Object.assign(element, properties)
