import type { Ui } from '../core/ui'
import { showAlert } from '../widgets/dialogs/alert'
import { showLoading } from '../widgets/dialogs/loading'
import { toast } from '../widgets/dialogs/toast'

/** The implementation of messages and dialogs, which `setUi` makes available to all folders. */
export const widgetUi: Ui = {
  toast: text => toast(text),
  ask: question => showAlert(question),
  loading: text => showLoading(text),
}
