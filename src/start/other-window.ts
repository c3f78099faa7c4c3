import { text } from '../../shared/texts'
import { currentPlace } from '../core/places'
import { meetOtherWindow } from '../data/account/account'
import type { SharingNews } from '../storage/sharing'
import { AlertDialog } from '../widgets/dialogs/alert'
import { fill } from '../widgets/tell'

/** Whoever goes to another window hides this one in the same moment, and then needs no message. */
const calmMs = 500

/** Says that the learner uses the app in another window, and offers to go on in this one. */
export class OtherWindow {
  private dialog?: AlertDialog
  private timer?: ReturnType<typeof setTimeout>
  private following = Promise.resolve()

  constructor(private readonly useHere: () => void) {
    document.addEventListener('visibilitychange', () => this.hide())
  }

  hear(news: SharingNews) {
    this.hide()
    if (news === 'here' || document.hidden) return
    const message = text(news === 'elsewhere' ? 'usedElsewhere' : 'openElsewhere')
    this.timer = setTimeout(() => void this.show(message), calmMs)
  }

  /** The learner's data has changed there. */
  catchUp() {
    // At the start, everything is loaded anyway.
    if (currentPlace()) this.following = this.following.then(meetOtherWindow).catch(console.warn)
  }

  private async show(message: string) {
    const dialog = new AlertDialog()
    this.dialog = dialog
    fill(dialog, { text: message, buttons: [text('useHere')], insist: true })
    const answer = await dialog.show()
    if (this.dialog !== dialog) return
    // Work that ends in the background closes all dialogs.
    if (answer === 0 || document.hasFocus()) this.useHere()
    else void this.show(message)
  }

  private hide() {
    clearTimeout(this.timer)
    const { dialog } = this
    this.dialog = undefined
    dialog?.hide()
  }
}
