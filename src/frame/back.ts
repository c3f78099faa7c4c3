import { keyboard } from '../device/keyboard'
import { endDoubleTap } from '../widgets/controls/double-tap'
import { dialogStack } from '../widgets/dialogs/dialog-stack'
import { isJobRunning } from '../widgets/dialogs/loading'
import { noteBack } from '../widgets/dialogs/still-here'
import type { Activity } from './activity'
import { closeMenu } from './menu'

/**
 * Handles the device's back button: closes the topmost dialog or menu or, if there is none, leaves the
 * screen.
 */
export function pressBack(activity: Activity | undefined) {
  endDoubleTap()
  noteBack()
  if (isJobRunning() || closeMenu()) return
  keyboard.hide()
  if (dialogStack.closeTop()) return
  if (activity?.view.endSearch()) return
  activity?.onBack()
}
