import { ui } from '../core/ui'
import { network } from '../device/network'
import { updateApp } from '../device/store'
import { isServiceThere } from '../remote'
import { text } from '../texts'

/**
 * Called when a file of the app couldn't be loaded. After an update, the server no longer has the
 * files of the old version, so the page must be reloaded.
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
