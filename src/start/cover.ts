import { EditionConfig } from '../model/edition'
import { StorageError } from '../storage/connection'
import { text } from '../texts'
import '../widgets/button'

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

  /** How much of the ready-made content is in place, from 0 to 1. */
  showProgress(part: number) {
    progress.value = part
  },

  /** Says what went wrong; trying again begins with a fresh page. */
  showFailure(error: unknown) {
    progress.remove()
    const reason = document.createElement('p')
    const detail = document.createElement('small')
    const retry = document.createElement('app-button')
    const isElsewhere = error instanceof StorageError && error.problem === 'in use'
    reason.textContent = text(isElsewhere ? 'openElsewhere' : 'startFailed')
    detail.textContent = isElsewhere ? '' : String(error)
    retry.textContent = text('tryAgain')
    retry.addEventListener('click', () => location.reload())
    element.append(reason, detail, retry)
  },

  leave() {
    element.classList.add('leaving')
    setTimeout(() => element.remove(), 300)
  },
}
