/*
 * Starts the download as soon as the dialog opens and shows its progress as a bar. `status`
 * decides about the rest: a running download can be cancelled, a failed one can be cancelled or
 * tried again, and a finished one is confirmed. The dialog's result is true only if the download
 * has finished.
 */
import { html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { Topic } from '../../../shared/records'
import { outOf, text } from '../../../shared/texts'
import { type ArchiveProgress, downloadMedia } from '../../data/media/archives'
import { network } from '../../device/network'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/signs/progress-bar'

/** Downloads the sounds and pictures of a topic. Closing it cancels the rest. */
@customElement('app-media-download')
export class MediaDownload extends Dialog<boolean> {
  @property({ attribute: false }) topic!: Topic
  @state() private progress?: ArchiveProgress
  @state() private status: 'running' | 'done' | 'failed' = 'running'

  override heading = text('downloadMedia')
  protected override hasCloseButton = false
  protected override closesOnBackground = false

  /** Finished archives, which are skipped when the learner tries again. */
  private readonly kept = new Set<string>()

  override show() {
    const closed = super.show()
    // Not awaited, since the caller waits for the dialog to close and not for the download.
    void this.run()
    return closed
  }

  private async run() {
    const { kept, signal, topic } = this
    // On a second try, this replaces the error message with the bar again.
    this.status = 'running'
    const tell = (progress: ArchiveProgress) => {
      this.progress = progress
    }
    try {
      // Each try passes the same `kept` set, which is why it is a field and not created here.
      await downloadMedia(topic, tell, signal, kept)
      this.status = 'done'
    } catch (error) {
      // Cancelling is not a failure, so it is neither logged nor shown.
      if (signal.aborted) return
      console.error(error)
      this.status = 'failed'
    }
  }

  protected override content() {
    // Before the first report, the bar stands at 0 and no count is shown. The count is also left
    // out if there is just one archive.
    const { number = 1, count = 1, part = 0 } = this.progress ?? {}
    const isDone = this.status === 'done'
    // `part` is a fraction, so 0.427 becomes 43 percent. A finished download shows 100, whatever
    // the last report said.
    const percent = isDone ? 100 : Math.round(part * 100)
    return html`<p>${this.topic.name}${count > 1 ? ` (${outOf(number, count)})` : ''}</p>
      ${
        this.status === 'failed'
          ? html`<p role="alert">${text(network.isOnline ? 'errorOccurred' : 'offlineMode')}</p>`
          : html`<app-progress-bar role="progressbar" aria-label=${text('downloadMedia')} aria-valuenow=${percent} .value=${percent} label=${text('percent', percent)}></app-progress-bar>
              <p role="status">${isDone ? text('successfullyDone') : nothing}</p>`
      }`
  }

  protected override footer() {
    if (this.status === 'done') {
      return html`<app-button @click=${() => this.hide(true)}>${text('ok')}</app-button>`
    }
    return html`<app-button look="secondary" @click=${() => this.hide()}>${text('cancel')}</app-button>
      ${
        this.status === 'failed'
          ? html`<app-button @click=${this.run}>${text('tryAgain')}</app-button>`
          : nothing
      }`
  }

  /** Also returns true if the dialog is closed with "back" after the download has finished. */
  override hide(isDone = this.status === 'done') {
    // Called without an argument while running or after a failure, this returns false and not
    // undefined.
    super.hide(isDone)
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-media-download': MediaDownload
  }
}
