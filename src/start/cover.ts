import { EditionConfig } from '../model/edition'
import { StorageError } from '../storage/connection'
import { text } from '../texts'
import '../widgets/controls/button'

const element = document.querySelector<HTMLElement>('#cover')!
const progress = element.querySelector('progress')!

// The way out for a page whose script never came.
element.querySelector('a')!.remove()

/** Lies over the page from its first moment until the first screen shows. */
export const cover = {
  greet() {
    element.querySelector('h1')!.textContent = text('welcomeTo', EditionConfig.appName)
    progress.ariaLabel = text('loading')
  },

  /** Says what went wrong, also later than the start; trying again begins with a fresh page. */
  showFailure(error: unknown) {
    element.classList.remove('leaving')
    document.body.append(element)
    progress.remove()
    const problem = error instanceof StorageError ? error.problem : undefined
    const retry = make('app-button', text('tryAgain'))
    retry.addEventListener('click', () => location.reload())
    if (problem === 'in use') {
      element.append(make('p', text('openElsewhere')), retry)
      startWhenFree()
    } else if (problem === 'full') element.append(make('p', text('storageFull')), retry)
    else {
      const details = make('details', String(error))
      details.prepend(make('summary', text('detail')))
      element.append(make('p', `${text('startFailed')} ${text('startFailedHint')}`), retry, details)
    }
  },

  leave() {
    element.classList.add('leaving')
    setTimeout(() => element.matches('.leaving') && element.remove(), 300)
  },
}

/** The other window may close or end at any time. A page that nobody looks at takes nothing from it. */
function startWhenFree() {
  if (!document.hidden) {
    const looking = new AbortController()
    document.addEventListener('visibilitychange', () => looking.abort(), { once: true })
    navigator.locks
      .request('databases', { signal: looking.signal }, () => location.reload())
      .catch(() => {}) // Nobody looks any more.
  }
  document.addEventListener('visibilitychange', startWhenFree, { once: true })
}

function make(name: keyof HTMLElementTagNameMap, content: string) {
  const made = document.createElement(name)
  made.textContent = content
  return made
}
