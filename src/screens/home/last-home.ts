import { withLoading } from '../../core/ui'
import { preferences } from '../../device/preferences'
import { Day } from '../../model/basics/day'
import type { Topic } from '../../model/records'
import { fill, when } from '../../widgets/tell'
import { HomeView } from './home-view'

type Look = Pick<HomeView, 'shelves' | 'selected' | 'today' | 'admin' | 'menuHasNews'>

interface HomeSnapshot {
  /** Another build may have other fields. */
  build: string
  day: number
  look: Look
}

const key = 'lastHome'
const build = import.meta.url

let early: HomeView | undefined
let release = () => {}

/** Home as it showed last. The next start shows it again while the databases open. */
export const lastHome = {
  keep({ shelves, selected, today, admin, menuHasNews }: Look) {
    const look: Look = {
      // One tab shows at first, and the questions to go on with come with the fresh data.
      shelves: shelves.map(({ folder, next, ...rest }, position) => ({
        ...(position === selected && rest),
        folder: alone(folder),
        next: next && {
          topic: next.topic,
          folders: next.folders.map(alone),
          parent: alone(next.parent),
        },
      })),
      selected,
      today,
      admin,
      menuHasNews,
    }
    const kept: HomeSnapshot = { build, day: Day.start(Date.now()), look }
    try {
      localStorage.setItem(key, JSON.stringify(kept, pack))
    } catch (error) {
      this.forget()
      console.warn(error)
    }
  },

  /** What the learner does elsewhere changes home. */
  forget() {
    try {
      localStorage.removeItem(key)
    } catch {} // Then nothing was kept either.
  },

  /** Returns whether there was anything to show. A tap waits until the screen can follow it. */
  show(host: HTMLElement): boolean {
    const look = recall()
    if (!look) return false
    const view = fill(new HomeView(), { ...look, ariaBusy: 'true' })
    const ready = new Promise<void>(resolve => {
      release = resolve
    })
    holdTaps(view, ready)
    host.replaceChildren(view)
    early = view
    return true
  },

  /** The view that shows already, for the screen that goes on with it. */
  take(): HomeView | undefined {
    const view = early
    early = undefined
    return view
  },

  /** Ends the waiting: the screen has its data, or never will. */
  release: () => release(),
}

/** The first tap counts, as it would lead elsewhere. The screen opens the tab that was chosen last. */
function holdTaps(view: HomeView, ready: Promise<void>) {
  const owner = new AbortController()
  const { signal } = owner
  let tapped: EventTarget | undefined
  const follow = async () => {
    await withLoading(() => ready)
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

const alone = (folder: Topic): Topic => ({ ...folder, childrentTopics: [] })

function recall(): Look | undefined {
  try {
    const kept: HomeSnapshot | null = JSON.parse(localStorage.getItem(key) ?? 'null', unpack)
    if (kept?.build !== build) return undefined
    // What is due is another day's.
    return Day.isSame(kept.day, Date.now()) ? kept.look : { ...kept.look, today: undefined }
  } catch (error) {
    console.warn(error)
    return undefined
  }
}

/** JSON has neither maps nor sets. */
const pack = (_key: string, value: unknown) => {
  if (value instanceof Map) return { map: [...value] }
  return value instanceof Set ? { set: [...value] } : value
}

const unpack = (_key: string, value: { map?: [unknown, unknown][]; set?: unknown[] } | null) => {
  if (Array.isArray(value?.map)) return new Map(value.map)
  return Array.isArray(value?.set) ? new Set(value.set) : value
}
