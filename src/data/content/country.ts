import { on } from '../../core/events'
import { network } from '../../device/network'
import { request } from '../../remote/connection'

const timeoutMs = 30_000
let known = ''

/** The code of the country where the learner probably is, such as "VN". Empty until the service has told it. */
export const country = () => known

/** Asks at the start and whenever the device is online again, since it may be elsewhere by then. */
export function followCountry() {
  void requestCountry()
  on('OnlineAgainEvent', requestCountry, new AbortController().signal)
}

async function requestCountry() {
  if (!network.isOnline) return
  try {
    // Nothing waits for the answer, so everything else may come first.
    const response = await request('getcountry', timeoutMs, { priority: 'low' })
    if (response.ok) known = await response.text()
  } catch {
    // The languages of the device are there without it.
  }
}
