import { hasPlugin } from '../../device/platform'

/** The plug-ins of advertising networks, which only some phone apps have. */
const plugins = ['AdMob', 'FacebookAds', 'UnityAds']

/** Without any of these plug-ins, the ad code isn't even loaded. */
const load = async () =>
  plugins.some(hasPlugin) ? (await import('./ad-service')).adService : undefined

/** Advertisements. The study service decides which network shows them. */
export const ads = {
  /** Shows a banner below each screen while the device is online. */
  async follow(isOnline: boolean) {
    const service = await load()
    if (!isOnline) return service?.closeAds()
    await service?.loadAds()
    await service?.showBanner()
  },

  /** Whether this phone app shows any. */
  areOn: async () => (await load())?.hasAds ?? false,

  /** Shows a full-screen advertisement between a game and the next screen. */
  async showFull() {
    await (await load())?.showFull()
  },
}
