import type { ReactiveControllerHost } from 'lit'

/** Does this each time the element comes to the page. The signal ends when it leaves. */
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
