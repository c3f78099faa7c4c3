import type { ReactiveControllerHost } from 'lit'

/** Runs the function each time the element is added to the page. The signal is aborted when it is removed. */
export function whileConnected(
  element: ReactiveControllerHost,
  follow: (signal: AbortSignal) => void,
) {
  let life: AbortController
  element.addController({
    hostConnected() {
      life = new AbortController()
      follow(life.signal)
    },
    hostDisconnected() {
      life.abort()
    },
  })
}
