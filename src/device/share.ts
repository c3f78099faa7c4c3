import { attempt, ui } from '../core/ui'
import { text } from '../texts'
import { isPhoneApp } from './platform'

export interface Shared {
  title: string
  text: string
  url?: string
}

export const sharing = {
  get isHere() {
    return isPhoneApp() || 'share' in navigator
  },

  /** Browsers that can't share copy it instead. */
  async shareOrCopy(shared: Shared) {
    if (sharing.isHere) return void (await sharing.share(shared))
    const copy = [shared.text, shared.url].filter(Boolean).join('\n')
    if (await attempt(() => navigator.clipboard.writeText(copy))) ui.toast(text('copied'))
  },

  /** Returns whether the learner has shared it. */
  async share(shared: Shared) {
    if (!sharing.isHere) return false
    const { Share } = await import('@capacitor/share')
    return Share.share({ ...shared, dialogTitle: shared.title }).then(
      () => true,
      () => false,
    )
  },
}
