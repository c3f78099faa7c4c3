import type { nothing } from 'lit'

// The types against which `check-templates.ts` checks the expressions in templates.

/** The events that an element fires, with the types of their details. */
type Tells<E> = E extends { readonly tells: infer T } ? T : unknown

/** The names of the events of all elements. They can be handled anywhere, since they bubble. */
type Told = { [T in keyof HTMLElementTagNameMap]: keyof Tells<HTMLElementTagNameMap[T]> }

type EventOf<E, N> = N extends keyof Tells<E>
  ? CustomEvent<Tells<E>[N]>
  : N extends keyof HTMLElementEventMap
    ? HTMLElementEventMap[N]
    : // biome-ignore lint/suspicious/noExplicitAny: an element inside this one fires the event.
      CustomEvent<any>

type Handler<T> = (event: T) => unknown

export type Listener<E, N extends Told[keyof Told] | keyof HTMLElementEventMap> =
  | Handler<EventOf<E, N>>
  | (AddEventListenerOptions & { handleEvent: Handler<EventOf<E, N>> })
  | typeof nothing
  | undefined

/**
 * The values of an attribute for a property of this type. They are only restricted if the property
 * has a few possible texts.
 */
export type Attribute<P> =
  Extract<P, string> extends never
    ? unknown
    : string extends Extract<P, string>
      ? unknown
      : P | typeof nothing | undefined
