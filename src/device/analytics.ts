import { AppConstants } from '../../shared/basics/constants'
import { EditionConfig } from '../../shared/editions/config'
import { network } from './network'

const address = 'https://www.google-analytics.com/g/collect'
const run = String(Date.now())

let visitor = ''

/** Counts opened screens. Sends nothing unless the edition has a tracker id. */
export const analytics = {
  setVisitor(id: string) {
    visitor = id
  },

  view(screen: string) {
    if (!EditionConfig.trackerId || !network.isOnline) return
    const query = new URLSearchParams({
      v: '2',
      tid: EditionConfig.trackerId,
      cid: visitor,
      sid: run,
      en: 'page_view',
      dt: `${EditionConfig.appName}-${screen}`,
      'ep.app_version': AppConstants.version,
    })
    navigator.sendBeacon(`${address}?${query}`)
  },
}
