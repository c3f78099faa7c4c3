import { text } from '../../shared/texts'
import { ui, withLoading } from '../core/ui'
import { network } from '../device/network'
import { updateApp } from '../device/store'
import { isServiceThere } from '../remote'
import { noteChange } from '../widgets/controls/double-tap'

/** Loads a part of the app that a tap opens. If this fails, shows a message and returns nothing. */
export function fetched<T>(load: () => Promise<T>) {
  noteChange()
  return withLoading(load).catch(tellMissingPart)
}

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
