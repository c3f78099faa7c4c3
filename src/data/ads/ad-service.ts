import { type Random, randomInt } from '../../../shared/basics/random'
import { parseJson } from '../../../shared/records/json'
import { type AdNetwork, networks } from '../../device/ad-networks'
import { platform } from '../../device/platform'
import { ask } from '../../remote'

type Name = keyof typeof networks

interface Offer {
  readonly network: AdNetwork
  readonly banner: string
  readonly full: string
  /** How often the network is chosen, relative to the others. */
  readonly percent: number
}

/** The service's number for each network. */
const names: Readonly<Record<number, Name>> = { 1: 'adMob', 2: 'facebook', 3: 'unity' }

const textOf = (value: unknown) => (typeof value === 'string' && value !== 'null' ? value : '')

/** Chooses the network for each advertisement by the weights that the service gives. */
export class AdService {
  private readonly offers = new Map<Name, Offer>()
  private requestRunning = false
  private bannerShown = false

  constructor(
    private readonly known: Readonly<Record<Name, AdNetwork>> = networks,
    private readonly random?: Random,
  ) {}

  /** Does nothing while a request is running or when the banner's id is already known. */
  async loadAds() {
    if (this.requestRunning || this.offers.get('adMob')?.banner) return
    this.requestRunning = true
    try {
      const { result } = await ask('getAds', { platform: platform() === 'ios' ? 'ios' : 'android' })
      await this.processAdsData(result ?? '')
    } catch (error) {
      console.warn(error)
    } finally {
      this.requestRunning = false
    }
  }

  private async processAdsData(text: string) {
    const entries = parseJson(text)
    for (const entry of Array.isArray(entries) ? entries : []) {
      const name = names[Number(entry?.provider)]
      if (!name || !(entry.data instanceof Object)) continue
      const network = this.known[name]
      const [banner, full] = [textOf(entry.data.banner), textOf(entry.data.full)]
      const percent = Math.max(Math.trunc(Number(entry.percent)) || 0, 0)
      this.offers.set(name, { network, banner, full, percent })
      await network.setup?.(full)?.catch(console.warn)
    }
  }

  get hasAds() {
    return this.offers.size > 0
  }

  /** The banner stays below all screens until `closeAds` is called. */
  async showBanner() {
    if (this.bannerShown) return
    const offer = this.choose(['facebook', 'adMob'])
    if (!offer) return
    this.bannerShown = true
    await offer.network.createBanner?.(offer.banner)?.catch(console.warn)
  }

  async showFull() {
    const offer = this.choose(['facebook', 'unity', 'adMob'])
    await offer?.network.showFull(offer.full).catch(console.warn)
  }

  async closeAds() {
    this.bannerShown = false
    for (const { network } of this.offers.values()) {
      await network.removeBanner?.()?.catch(console.warn)
    }
  }

  /** Chooses at random, weighted by `percent`. */
  private choose(order: readonly Name[]): Offer | undefined {
    const offers = order.flatMap(name => this.offers.get(name) ?? [])
    const whole = offers.reduce((sum, { percent }) => sum + percent, 0)
    let drawn = randomInt(whole, this.random)
    return offers.find(({ percent }) => {
      drawn -= percent
      return drawn < 0
    })
  }
}

export const adService = new AdService()
