import type { Navigator, Place, PlaceName } from '../core/places'
import { withLoading } from '../core/ui'
import { sounds } from '../device/sounds'
import type { Activity } from './activity'
import { tellMissingPart } from './missing-part'

export interface Route<N extends PlaceName = PlaceName> {
  /** The name under which analytics counts the screen. */
  track: string | ((place: Place<N>) => string)
  load: () => Promise<new (place: Place<N>) => Activity<N>>
}

export type Routes = { readonly [N in PlaceName]: Route<N> }

/** Shows one screen at a time: makes its activity, and ends the one before. */
export class Stage implements Navigator {
  current: Place | undefined
  activity: Activity | undefined

  private visits = 0
  private readonly scrollPositions = new WeakMap<Place, number>()

  constructor(
    private readonly host: HTMLElement,
    private readonly routes: Routes,
    private readonly track: (screen: string) => void = () => {},
  ) {}

  goTo(place: Place) {
    sounds.play('SFX_UI_Back.wav')
    void this.show(place)
  }

  /** Ends when the screen has loaded its data. Of two calls that overlap, the later one holds. */
  async show(place: Place) {
    const visit = ++this.visits
    const route = this.routes[place.name] as Route
    let activity: Activity
    try {
      const Screen = await withLoading(route.load)
      if (visit !== this.visits) return
      activity = new Screen(place)
    } catch (error) {
      // Without a screen to stay on, whoever started the app has to say so.
      if (!this.current) throw error
      if (visit === this.visits) void tellMissingPart(error)
      return
    }
    this.leave()
    this.current = place
    this.activity = activity
    // Home may show since before its activity began.
    if (!activity.view.isConnected) this.host.replaceChildren(activity.view)
    this.track(typeof route.track === 'string' ? route.track : route.track(place))
    const started = activity.start()
    const position = this.scrollPositions.get(place) ?? 0
    // Some screens show at once what they still know; others need their data to be as long as before.
    if (position) await activity.view.scrollBackTo(position)
    await started
    if (position && !activity.signal.aborted && activity.view.scrollPosition < position) {
      await activity.view.scrollBackTo(position)
    }
  }

  private leave() {
    if (!this.current || !this.activity) return
    this.scrollPositions.set(this.current, this.activity.view.scrollPosition)
    this.activity.stop()
  }
}
