import { Capacitor, registerPlugin } from '@capacitor/core'

/** What the app asks of an advertising network. Ids are those of its places for banners and full screens. */
export interface AdNetwork {
  setup?(full: string): Promise<unknown>
  /** Missing where the network has no banners. */
  createBanner?(id: string): Promise<unknown>
  removeBanner?(): Promise<unknown>
  showFull(id: string): Promise<unknown>
}

type Plugin = Record<string, (options?: object) => Promise<unknown>>

/** The shell has a plug-in only when whoever makes the phone's project puts it there. */
function pluginOf(name: string) {
  const plugin = registerPlugin<Plugin>(name)
  return async (method: string, options?: object) => {
    if (Capacitor.isPluginAvailable(name)) return plugin[method]?.(options)
    console.warn(`${name} plugin not ready`)
    return undefined
  }
}

const place = { position: 'BOTTOM_CENTER', isTesting: false }

function adMob(): AdNetwork {
  const ask = pluginOf('AdMob')
  const prepare = (adId: string) => ask('prepareInterstitial', { adId, isTesting: false })
  return {
    setup: async full => {
      await ask('initialize')
      await prepare(full)
    },
    createBanner: adId => ask('showBanner', { adId, ...place }),
    removeBanner: () => ask('removeBanner'),
    async showFull(adId) {
      // One that isn't ready yet is left out; the next one gets ready either way.
      await Promise.resolve(ask('showInterstitial')).catch(console.warn)
      await prepare(adId)
    },
  }
}

function facebook(): AdNetwork {
  const ask = pluginOf('FacebookAds')
  return {
    createBanner: adId => ask('showBanner', { adId, ...place }),
    removeBanner: () => ask('removeBanner'),
    showFull: adId => ask('showInterstitial', { adId }),
  }
}

function unity(): AdNetwork {
  const ask = pluginOf('UnityAds')
  return {
    setup: gameId => ask('initialize', { gameId, isTesting: false }),
    showFull: () =>
      ask('showVideo', { placement: Math.random() < 0.5 ? 'video' : 'rewardedVideo' }),
  }
}

export const networks = { adMob: adMob(), facebook: facebook(), unity: unity() }
