import { hasPlugin } from '../../device/platform'

/** The plug-ins of advertising networks, which only some phone apps have. */
const plugins = ['AdMob', 'FacebookAds', 'UnityAds']

/** Where nothing could show advertisements, nothing of them is loaded or asked for. */
const load = async () =>
  plugins.some(hasPlugin) ? (await import('./ad-service')).adService : undefined

/** Advertisements; which ones, the study service knows. */
export const ads = {
  /** A banner stands below each screen as long as there is a network. */
  async follow(isOnline: boolean) {
    const service = await load()
    if (!isOnline) return service?.closeAds()
    await service?.loadAds()
    await service?.showBanner()
  },

  /** Between a game and what comes after it. */
  async showFull() {
    await (await load())?.showFull()
  },
}
