import { ui } from '../core/ui'
import { network } from '../device/network'
import { isServiceThere } from '../remote'
import { text } from '../texts'

/** A part of the app couldn't be fetched. */
export async function tellMissingPart(error: unknown): Promise<undefined> {
  console.error(error)
  const isOnline = network.isOnline && (await isServiceThere())
  ui.toast(text(isOnline ? 'errorOccurred' : 'offlineMode'))
}
