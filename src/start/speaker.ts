import type { Speaker } from '../core/ui'
import { showAlert } from '../widgets/dialogs/alert'
import { showLoading } from '../widgets/dialogs/loading'
import { toast } from '../widgets/dialogs/toast'

/** How the app's lower folders speak to the learner; handed to `speakThrough` at start. */
export const speaker: Speaker = {
  toast: text => toast(text),
  ask: question => showAlert(question),
  loading: text => showLoading(text),
}
