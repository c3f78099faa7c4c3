import type { Speaker } from '../core/ui'
import { showAlert } from './alert'
import { showLoading } from './loading'
import { toast } from './toast'

/** How the app's lower folders speak to the learner; handed to `speakThrough` at start. */
export const speaker: Speaker = {
  toast: text => toast(text),
  ask: question => showAlert(question),
  loading: text => showLoading(text),
}
