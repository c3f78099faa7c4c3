import { text } from '../../shared/texts'
import { on } from '../core/events'
import { goTo, type Place, type PlaceName, previousOf } from '../core/places'
import { app } from '../device/app'
import { MissingPart } from '../device/part-files'
import { toast } from '../widgets/dialogs/toast'
import { when } from '../widgets/tell'
import { openMenu } from './menu'
import { tellMissingPart } from './missing-part'
import type { View } from './view'

const secondPressMs = 3000

/**
 * Controls a screen while it is open: loads the data for its view and handles its events. A new
 * activity is created each time the screen is opened.
 */
export abstract class Activity<N extends PlaceName = PlaceName> {
  abstract readonly view: View

  private readonly owner = new AbortController()
  /** Aborted when the screen is left. Pass it to listeners, timers and requests. */
  readonly signal = this.owner.signal
  private lastLoad = 0
  private lastPress = Number.NEGATIVE_INFINITY
  private endWarning = () => {}

  constructor(readonly place: Place<N>) {}

  /** Loads the data of the view. Meanwhile the screen shows "loading", and a retry button if this throws. */
  protected async loadData(): Promise<void> {}

  /** Adds the event listeners. Overrides must call this method first. */
  protected bindEvents() {
    this.when('back', () => this.onBack())
    this.when('menu', openMenu)
    this.when('retry', () => this.reload())
    on('OnlineAgainEvent', () => this.onNetworkStatus(), this.signal)
  }

  /** Called when the learner goes back and there was no dialog or menu to close. */
  onBack() {
    if (this.place.name !== 'home') return goTo(previousOf(this.place))
    if (this.isSecondPress(text('tapBackToExit'))) void app.exit()
    app.letBackExit(secondPressMs)
  }

  /** Whether back was pressed twice within 3 seconds. The first press shows the warning. */
  protected isSecondPress(warning: string) {
    const now = performance.now()
    const isSecond = now - this.lastPress < secondPressMs
    this.lastPress = isSecond ? Number.NEGATIVE_INFINITY : now
    if (isSecond) this.endWarning()
    else this.endWarning = toast(warning, { position: 'bottom' })
    return isSecond
  }

  /** The network is available again, so a failed screen is reloaded. */
  protected onNetworkStatus() {
    if (this.view.state === 'failed') void this.reload()
  }

  /** Calls the handler when the learner's data was changed from outside, or another learner signed in. */
  protected onOtherData(handler: () => unknown = () => this.reload()) {
    on('LearnerDataChangedEvent', handler, this.signal)
    on('OnLoginEvent', handler, this.signal)
  }

  /** Handles an event of the view or of an element in it. */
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

  /** Loads the data again. If that is called again meanwhile, only the last call changes the state. */
  async reload() {
    const { view } = this
    const load = ++this.lastLoad
    if (view.state === 'failed') view.state = 'loading'
    try {
      await this.loadData()
      if (load === this.lastLoad) view.state = 'ready'
    } catch (error) {
      if (this.signal.aborted || load !== this.lastLoad) return
      view.state = 'failed'
      if (error instanceof MissingPart) await tellMissingPart(error)
      else console.error(error)
    }
  }
}
