import type { Id } from '../../shared/records/fields'
import type { Navigator, Place, PlaceName } from '../core/places'
import { withLoading } from '../core/ui'
import { sounds } from '../device/sounds'
import { noteChange } from '../widgets/controls/double-tap'
import { dialogStack } from '../widgets/dialogs/dialog-stack'
import type { Activity } from './activity'
import { closeMenu } from './menu'
import { tellMissingPart } from './missing-part'

export interface Route<N extends PlaceName = PlaceName> {
  /** The name of the screen in the analytics. */
  track: string | ((place: Place<N>) => string)
  load: () => Promise<new (place: Place<N>) => Activity<N>>
}

export type Routes = { readonly [N in PlaceName]: Route<N> }

/**
 * Shows one screen at a time: starts its activity and stops the previous one. A router would have nothing to do,
 * since places hold whole records and have no addresses.
 */
export class Stage implements Navigator {
  current: Place | undefined
  activity: Activity | undefined

  private visits = 0
  private readonly scrollPositions = new WeakMap<Place, number>()
  private readonly searches = new WeakMap<Place, string>()
  /** Folders keep their position however they are opened again. */
  private readonly folderPositions = new Map<Id, number>()

  constructor(
    private readonly host: HTMLElement,
    private readonly routes: Routes,
    private readonly track: (screen: string) => void = () => {},
  ) {}

  goTo(place: Place) {
    sounds.play('SFX_UI_Back.wav')
    void this.show(place)
  }

  /** Resolves when the screen has loaded its data. If called again meanwhile, only the last call counts. */
  async show(place: Place) {
    const visit = ++this.visits
    const route = this.routes[place.name] as Route
    let activity: Activity
    try {
      const Screen = await withLoading(route.load)
      if (visit !== this.visits) return
      activity = new Screen(place)
    } catch (error) {
      // At the first start there is no screen to stay on, so the caller handles the error.
      if (!this.current) throw error
      if (visit === this.visits) void tellMissingPart(error)
      return
    }
    this.leave()
    this.current = place
    this.activity = activity
    // The home screen may already be visible before its activity starts.
    if (!activity.view.isConnected) this.host.replaceChildren(activity.view)
    noteChange()
    this.track(typeof route.track === 'string' ? route.track : route.track(place))
    const started = activity.start()
    const search = this.searches.get(place)
    if (search) await activity.view.searchAgain(search)
    const position =
      (place.name === 'folder'
        ? this.folderPositions.get(place.topic.id!)
        : this.scrollPositions.get(place)) ?? 0
    // Restores the scroll position at once for screens with cached data, and again when the data has
    // loaded.
    if (position) await activity.view.scrollBackTo(position)
    await started
    if (position && !activity.signal.aborted && activity.view.scrollPosition < position) {
      await activity.view.scrollBackTo(position)
    }
  }

  /** Closes all that is open and goes home, since what it shows or holds belongs to somebody else. */
  startAnew() {
    // First, so that nothing that waits for a dialog goes on.
    this.activity?.stop()
    closeMenu()
    dialogStack.closeAll()
    this.goTo({ name: 'home' })
  }

  private leave() {
    if (!this.current || !this.activity) return
    const { scrollPosition, searchWords } = this.activity.view
    this.searches.set(this.current, searchWords)
    if (this.current.name === 'folder') {
      this.folderPositions.set(this.current.topic.id!, scrollPosition)
    } else this.scrollPositions.set(this.current, scrollPosition)
    this.activity.stop()
  }
}
