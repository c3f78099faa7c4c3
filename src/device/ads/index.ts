import { isPhoneApp } from '../platform'

/** The build leaves all of it out for editions that name no server for advertisements. */
const load = async () =>
  import.meta.env.VITE_ADS_URL && isPhoneApp() ? (await import('./service')).adService : undefined

/** Advertisements; never any where the edition names no server for them. */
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
