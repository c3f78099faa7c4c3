import { ui } from '../core/ui'
import { network } from '../device/network'
import { text } from '../texts'

/** Loads a part of the app. Over a slow network the learner sees that the tap was heard. */
export async function loadPart<T>(load: () => Promise<T>): Promise<T> {
  let endLoading = () => {}
  const timer = setTimeout(() => {
    endLoading = ui.loading()
  }, 300)
  try {
    return await load()
  } finally {
    clearTimeout(timer)
    endLoading()
  }
}

export function tellMissingPart(error: unknown) {
  console.error(error)
  ui.toast(text(network.isOnline ? 'errorOccurred' : 'offlineMode'))
}
