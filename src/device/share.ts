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

  /** For browsers that can't share. */
  copy: ({ text, url }: Shared) =>
    navigator.clipboard.writeText([text, url].filter(Boolean).join('\n')),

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
