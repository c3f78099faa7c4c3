import { on } from '../core/events'
import { goTo, type Place, type PlaceName, previousOf } from '../core/places'
import type { View } from './view'

/**
 * Runs a screen from the moment its place is entered until it is left: loads what the view shows,
 * and decides what follows from a tap. Each entry makes a new one.
 */
export abstract class Activity<N extends PlaceName = PlaceName> {
  abstract readonly view: View

  readonly #owner = new AbortController()
  /** Ends when the screen is left. Listeners, timers and late answers take it. */
  readonly signal = this.#owner.signal

  constructor(readonly place: Place<N>) {}

  /** Fills the view. The screen shows "loading" until it ends, and a way to try again when it fails. */
  protected async loadData(): Promise<void> {}

  /** Adds the screen's own listeners; an override calls this one first. */
  protected bindEvents() {
    this.when('back', () => this.onBack())
    this.when('retry', () => this.reload())
    on('NetworkStatusEvent', () => this.onNetworkStatus(), this.signal)
  }

  /** The learner wants to leave, and nothing lay over the screen that could close instead. */
  onBack() {
    goTo(previousOf(this.place))
  }

  /** The network came back: what failed without it gets another try. */
  protected onNetworkStatus() {
    if (this.view.state === 'failed') void this.reload()
  }

  /** Listens to what the view, or an element in it, tells. */
  protected when<Detail>(name: string, handler: (detail: Detail) => void) {
    this.view.addEventListener(name, event => handler((event as CustomEvent<Detail>).detail), {
      signal: this.signal,
    })
  }

  async start() {
    this.bindEvents()
    await this.reload()
  }

  stop() {
    this.#owner.abort()
  }

  async reload() {
    const { view } = this
    if (view.state === 'failed') view.state = 'loading'
    try {
      await this.loadData()
      view.state = 'ready'
    } catch (error) {
      if (this.signal.aborted) return
      console.error(error)
      view.state = 'failed'
    }
  }
}
