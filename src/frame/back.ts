import { keyboard } from '../device/keyboard'
import { dialogStack } from '../widgets/dialogs/dialog-stack'
import { isJobRunning } from '../widgets/dialogs/loading'
import type { Activity } from './activity'
import { closeMenu } from './side-menu'

/** The device's back button closes what lies on top; only then does the screen go back. */
export function pressBack(activity: Activity | undefined) {
  if (isJobRunning() || closeMenu()) return
  keyboard.hide()
  if (dialogStack.closeTop()) return
  if (activity?.view.endSearch()) return
  activity?.onBack()
}
