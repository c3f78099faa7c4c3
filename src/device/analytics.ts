import { buildSettings, EditionConfig } from '../../shared/editions/config'
import { version } from '../core/build'
import { network } from './network'

const address = 'https://www.google-analytics.com/g/collect'
/** While it is empty, nothing is sent. */
const trackerId = buildSettings.VITE_TRACKER_ID ?? ''
const run = String(Date.now())

let visitor = ''

/** Counts opened screens. Sends nothing unless the build has a tracker id. */
export const analytics = {
  setVisitor(id: string) {
    visitor = id
  },

  view(screen: string) {
    if (!trackerId || !network.isOnline) return
    const query = new URLSearchParams({
      v: '2',
      tid: trackerId,
      cid: visitor,
      sid: run,
      en: 'page_view',
      dt: `${EditionConfig.appName}-${screen}`,
      'ep.app_version': version,
    })
    navigator.sendBeacon(`${address}?${query}`)
  },
}
