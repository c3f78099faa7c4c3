import { Day } from '../../../shared/basics/day'
import type { Topic } from '../../../shared/records'
import { withLoading } from '../../core/ui'
import { preferences } from '../../device/preferences'
import type { Next } from '../../games/asking/next-topic'
import { fill, when } from '../../widgets/tell'
import type { ExtrasLook } from './home-parts'
import { HomeView, hasExtras } from './home-view'

type Look = Pick<
  HomeView,
  'heading' | 'shelves' | 'onward' | 'selected' | 'today' | 'admin' | 'menuHasNews'
>

interface HomeSnapshot {
  /** Another version of the app may have different fields. */
  build: string
  day: number
  look: Look
  extras?: ExtrasLook
}

const key = 'lastHome'
const build = import.meta.url

let early: HomeView | undefined
let release = () => {}
let endLoading = () => {}

/** A copy of the home screen as it was last shown. It appears at the next start while the databases open. */
export const lastHome = {
  keep({ heading, shelves, onward, selected, today, admin, menuHasNews, extras }: HomeView) {
    const look: Look = {
      heading,
      // Only the selected tab is stored completely. The next questions are loaded with the fresh data.
      shelves: shelves.map(({ folder, next, ...rest }, position) => ({
        ...(position === selected && rest),
        folder: alone(folder),
        next: next && withoutCards(next),
      })),
      onward: onward && withoutCards(onward),
      selected,
      today,
      admin,
      menuHasNews,
    }
    const kept: HomeSnapshot = {
      build,
      day: Day.start(Date.now()),
      look,
      extras: extras?.look,
    }
    try {
      localStorage.setItem(key, JSON.stringify(kept, pack))
    } catch (error) {
      this.forget()
      console.warn(error)
    }
  },

  /** Called when the learner leaves the home screen, since the copy will be outdated. */
  forget() {
    try {
      localStorage.removeItem(key)
    } catch {} // Without storage there is no copy.
  },

  /** Returns whether there was a copy. A tap is delayed until the screen is ready. */
  async show(host: HTMLElement): Promise<boolean> {
    const kept = recall()
    if (!kept) return false
    const view = fill(new HomeView(), { ...kept.look, ariaBusy: 'true' })
    if (hasExtras && kept.extras) {
      view.extras = (await import('./home-parts')).extrasOf(kept.extras)
    }
    const ready = new Promise<void>(resolve => {
      release = resolve
    })
    const covered = new Promise<void>(resolve => {
      endLoading = resolve
    })
    holdTaps(view, ready, covered)
    host.replaceChildren(view)
    early = view
    return true
  },

  /** Returns the visible view, so that the home screen can continue with it. */
  take(): HomeView | undefined {
    const view = early
    early = undefined
    return view
  },

  /** Called when the screen is ready. */
  release: () => release(),

  /** Called when the cover tells of a failure. The tap still counts, since a slow device may start after this. */
  endLoading: () => endLoading(),
}

/** Delays the first tap and ignores later ones. A change of tab is stored, so that the screen opens it. */
function holdTaps(view: HomeView, ready: Promise<void>, covered: Promise<void>) {
  const owner = new AbortController()
  const { signal } = owner
  let tapped: EventTarget | undefined
  const follow = async () => {
    await withLoading(() => Promise.race([ready, covered]))
    await ready
    tapped?.dispatchEvent(new MouseEvent('click', { bubbles: true, composed: true }))
  }
  const hold = (event: Event) => {
    event.stopPropagation()
    if (tapped) return
    tapped = event.composedPath()[0]
    void follow()
  }
  view.addEventListener('click', hold, { capture: true, signal })
  when(
    view,
    'tab-selected',
    position => preferences.set('maintopic-practice', view.shelves[position]!.folder.id!),
    signal,
  )
  void ready.then(() => {
    owner.abort()
    view.ariaBusy = null
  })
}

const alone = (folder: Topic): Topic => ({ ...folder, childTopics: [] })

const withoutCards = ({ topic, folders, parent, isAlone, isUrgent }: Next): Next => ({
  isAlone,
  isUrgent,
  topic,
  folders: folders.map(alone),
  parent: alone(parent),
})

function recall(): HomeSnapshot | undefined {
  try {
    const kept: HomeSnapshot | null = JSON.parse(localStorage.getItem(key) ?? 'null', unpack)
    if (kept?.build !== build) return undefined
    // The due reviews are only valid on the same day.
    if (!Day.isSame(kept.day, Date.now())) kept.look.today = undefined
    return kept
  } catch (error) {
    console.warn(error)
    return undefined
  }
}

/** Converts maps and sets, which JSON doesn't support. */
const pack = (_key: string, value: unknown) => {
  if (value instanceof Map) return { map: [...value] }
  return value instanceof Set ? { set: [...value] } : value
}

const unpack = (_key: string, value: { map?: [unknown, unknown][]; set?: unknown[] } | null) => {
  if (Array.isArray(value?.map)) return new Map(value.map)
  return Array.isArray(value?.set) ? new Set(value.set) : value
}
