import { Capacitor, registerPlugin } from '@capacitor/core'

/** An advertising network. The ids identify the banner or full-screen advertisement to load. */
export interface AdNetwork {
  setup?(full: string): Promise<unknown>
  /** Missing if the network has no banners. */
  createBanner?(id: string): Promise<unknown>
  removeBanner?(): Promise<unknown>
  showFull(id: string): Promise<unknown>
}

type Plugin = Record<string, (...options: unknown[]) => Promise<unknown>>

/** A plug-in is only available if it was added to the phone project. */
class Network {
  private readonly plugin: Plugin
  private isHeard = false

  constructor(private readonly name: string) {
    this.plugin = registerPlugin<Plugin>(name)
  }

  private get isHere() {
    return Capacitor.isPluginAvailable(this.name)
  }

  async ask(method: string, options?: object) {
    if (this.isHere) return this.plugin[method]?.(options)
    console.warn(`${this.name} plugin not ready`)
    return undefined
  }

  /** The banner covers the page, and its height is only known after it has loaded. */
  readonly createBanner = async (adId: string) => {
    if (this.isHere && !this.isHeard) {
      this.isHeard = true
      await this.plugin.addListener?.('bannerAdSizeChanged', leaveRoom)
    }
    await this.ask('showBanner', { adId, position: 'BOTTOM_CENTER', isTesting: false })
  }

  readonly removeBanner = async () => {
    await this.ask('removeBanner')
    leaveRoom({ height: 0 })
  }
}

/** Reserves space for the banner below the page's content. */
const leaveRoom = ({ height }: { height: number }) =>
  document.documentElement.style.setProperty('--banner-height', `${height}px`)

function adMob(): AdNetwork {
  const network = new Network('AdMob')
  const prepare = (adId: string) => network.ask('prepareInterstitial', { adId, isTesting: false })
  return {
    setup: async full => {
      await network.ask('initialize')
      await prepare(full)
    },
    createBanner: network.createBanner,
    removeBanner: network.removeBanner,
    async showFull(adId) {
      // An advertisement that isn't ready is skipped. In any case, the next one is loaded.
      await network.ask('showInterstitial').catch(console.warn)
      await prepare(adId)
    },
  }
}

function facebook(): AdNetwork {
  const network = new Network('FacebookAds')
  return {
    createBanner: network.createBanner,
    removeBanner: network.removeBanner,
    showFull: adId => network.ask('showInterstitial', { adId }),
  }
}

function unity(): AdNetwork {
  const network = new Network('UnityAds')
  return {
    setup: gameId => network.ask('initialize', { gameId, isTesting: false }),
    showFull: () =>
      network.ask('showVideo', { placement: Math.random() < 0.5 ? 'video' : 'rewardedVideo' }),
  }
}

export const networks = { adMob: adMob(), facebook: facebook(), unity: unity() }
