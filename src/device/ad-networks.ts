import { Capacitor, registerPlugin } from '@capacitor/core'

/** What the app asks of an advertising network. Ids are those of its places for banners and full screens. */
export interface AdNetwork {
  setup?(full: string): Promise<unknown>
  /** Missing where the network has no banners. */
  createBanner?(id: string): Promise<unknown>
  removeBanner?(): Promise<unknown>
  showFull(id: string): Promise<unknown>
}

type Plugin = Record<string, (...options: unknown[]) => Promise<unknown>>

/** The shell has a plug-in only when whoever makes the phone's project puts it there. */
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

  /** It lies over the page, and only tells how high it is once it has come. */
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

/** Below the content of the page. */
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
      // One that isn't ready yet is left out; the next one gets ready either way.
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
