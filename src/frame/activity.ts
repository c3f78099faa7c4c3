import { on } from '../core/events'
import { goTo, type Place, type PlaceName, previousOf } from '../core/places'
import { app } from '../device/app'
import { text } from '../texts'
import { toast } from '../widgets/dialogs/toast'
import { when } from '../widgets/tell'
import { openMenu } from './side-menu'
import type { View } from './view'

/**
 * Runs a screen from the moment its place is entered until it is left: loads what the view shows,
 * and decides what follows from a tap. Each entry makes a new one.
 */
export abstract class Activity<N extends PlaceName = PlaceName> {
  abstract readonly view: View

  private readonly owner = new AbortController()
  /** Ends when the screen is left. Listeners, timers and late answers take it. */
  readonly signal = this.owner.signal
  private lastPress = 0
  private endWarning = () => {}

  constructor(readonly place: Place<N>) {}

  /** Fills the view. The screen shows "loading" until it ends, and a way to try again when it fails. */
  protected async loadData(): Promise<void> {}

  /** Adds the screen's own listeners; an override calls this one first. */
  protected bindEvents() {
    this.when('back', () => this.onBack())
    this.when('menu', openMenu)
    this.when('retry', () => this.reload())
    on('OnlineAgainEvent', () => this.onNetworkStatus(), this.signal)
  }

  /** The learner wants to leave, and nothing lay over the screen that could close instead. */
  onBack() {
    if (this.place.name !== 'home') goTo(previousOf(this.place))
    else if (this.isSecondPress(text('tapBackToExit'))) void app.exit()
  }

  /** Whether back was pressed twice within 3 seconds; the first time says what the second will do. */
  protected isSecondPress(warning: string) {
    const isSecond = Date.now() - this.lastPress < 3000
    this.lastPress = isSecond ? 0 : Date.now()
    if (isSecond) this.endWarning()
    else this.endWarning = toast(warning, { position: 'bottom' })
    return isSecond
  }

  /** The network came back: what failed without it gets another try. */
  protected onNetworkStatus() {
    if (this.view.state === 'failed') void this.reload()
  }

  /** Calls the handler when the learner has other data than before, or is another one. */
  protected onOtherData(handler: () => unknown = () => this.reload()) {
    on('LearnerDataChangedEvent', handler, this.signal)
    on('OnLoginEvent', handler, this.signal)
  }

  /** Listens to what the view, or an element in it, tells. */
  protected when<T, N extends keyof T & string>(
    this: { readonly view: View & { readonly tells: T }; readonly signal: AbortSignal },
    name: N,
    handler: (detail: T[N]) => unknown,
  ) {
    when(this.view, name, handler, this.signal)
  }

  async start() {
    this.bindEvents()
    await this.reload()
  }

  stop() {
    this.owner.abort()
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
