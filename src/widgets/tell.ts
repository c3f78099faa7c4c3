/**
 * An element with typed events. `tells` is only a declaration and maps the name of each event to the
 * type of its detail: `declare readonly tells: { rate: undefined; open: Topic }`. Events of nested
 * elements bubble, so their `tells` can be added with `&`.
 */
interface Telling<T> extends HTMLElement {
  readonly tells: T
}

type Name<T> = keyof T & string
type Detail<D> = D extends undefined ? [] : [detail: D]

/** Fires an event that bubbles through all shadow roots up to the activity. */
export function tell<T, N extends Name<T>>(
  element: Telling<T>,
  name: N,
  ...[detail]: Detail<T[N]>
) {
  element.dispatchEvent(new CustomEvent(name, { detail, bubbles: true, composed: true }))
}

/** Handles an event of the element, or of one inside it, until the signal is aborted. */
export function when<T, N extends Name<T>>(
  element: Telling<T>,
  name: N,
  handler: (detail: T[N]) => unknown,
  signal: AbortSignal,
) {
  const listener = (event: Event) => handler((event as CustomEvent<T[N]>).detail)
  element.addEventListener(name, listener, { signal })
}

/** Sets several properties of an element and returns it. */
export const fill = <E extends HTMLElement>(element: E, properties: Partial<NoInfer<E>>): E =>
  Object.assign(element, properties)
