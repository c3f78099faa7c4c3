import { EditionConfig } from '../../shared/editions/config'
import { text } from '../../shared/texts'
import { StorageError } from '../storage/connection'
import '../widgets/controls/button'

const element = document.querySelector<HTMLElement>('#cover')!
const title = element.querySelector('h1')!
const progress = element.querySelector('progress')!

// The link is for the case that the script doesn't load.
element.querySelector('a')!.remove()

/** Covers the page until the first screen is shown. */
export const cover = {
  greet() {
    title.textContent = text('welcomeTo', EditionConfig.appName)
    progress.ariaLabel = text('loading')
  },

  /** Shows an error that makes the app unusable, also after the start. "Try again" reloads the page. */
  showFailure(error: unknown) {
    element.classList.remove('leaving')
    document.body.append(element)
    // Also removes the message of an earlier failure.
    while (title.nextSibling) title.nextSibling.remove()
    const problem = error instanceof StorageError ? error.problem : undefined
    const retry = make('app-button', text('tryAgain'))
    retry.addEventListener('click', () => location.reload())
    if (problem === 'full') element.append(make('p', text('storageFull')), retry)
    else {
      const details = make('details', String(error))
      details.prepend(make('summary', text('detail')))
      const hint = text(problem === 'unsupported' ? 'unsupportedBrowser' : 'startFailedHint')
      element.append(make('p', `${text('startFailed')} ${hint}`), retry, details)
    }
  },

  leave() {
    element.classList.add('leaving')
    setTimeout(() => element.matches('.leaving') && element.remove(), 300)
  },
}

function make(name: keyof HTMLElementTagNameMap, content: string) {
  const made = document.createElement(name)
  made.textContent = content
  return made
}
