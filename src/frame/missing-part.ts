import { ui } from '../core/ui'
import { network } from '../device/network'
import { updateApp } from '../device/store'
import { isServiceThere } from '../remote'
import { text } from '../texts'

/**
 * A part of the app couldn't be fetched. After a release the service has no longer those of a page that
 * was opened before it, so only a fresh page helps.
 */
export async function tellMissingPart(error: unknown): Promise<undefined> {
  console.error(error)
  if (!network.isOnline || !(await isServiceThere())) {
    ui.toast(text('offlineMode'))
    return
  }
  const buttons = [text('tryAgain'), text('cancel')]
  if ((await ui.ask({ text: text('partMissing'), buttons })) === 0) await updateApp()
}
