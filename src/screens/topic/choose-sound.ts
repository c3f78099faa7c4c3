/*
 * Gets a sound from the recorder or from a file. `chooseSound` asks which of them to use, but goes
 * straight to the file picker if there is no recorder. The dialog starts recording as it opens.
 * The stop button, the time limit and an abort of the dialog's own signal all lead to the one
 * signal that the recorder is given.
 */
import { css, html } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { formatMinutesSeconds } from '../../../shared/basics/day'
import { text } from '../../../shared/texts'
import { pickFile } from '../../device/pick-file'
import { recorder } from '../../device/recorder'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import { chooseOption } from '../../widgets/dialogs/option-sheet'
import { toast } from '../../widgets/dialogs/toast'

const longestSeconds = 120

/** Lets the learner record their voice or choose a file. Returns nothing if they cancel. */
export async function chooseSound(): Promise<Blob | undefined> {
  if (!(await recorder.isHere())) return pickFile('audio/*')
  const chosen = await chooseOption({
    title: text('sound'),
    options: [
      { icon: 'record', label: text('record') },
      { icon: 'folder', label: text('pickRecording') },
    ],
  })
  if (chosen === undefined) return undefined
  // The number is the position in `options` above: 0 records, 1 picks a file.
  return chosen === 0 ? new Recording().show() : pickFile('audio/*')
}

/** Records from the moment it opens until the learner stops it. */
@customElement('app-recording')
export class Recording extends Dialog<Blob> {
  override heading = text('record')
  protected override closesOnBackground = false

  @state() private seconds = 0
  private readonly enough = new AbortController()

  override show() {
    const closed = super.show()
    // Not awaited, so that the caller gets the promise of the dialog's result at once.
    void this.record()
    return closed
  }

  private async record() {
    const { enough, signal } = this
    // The recorder only knows `enough`, so an abort of the dialog has to be passed on to it.
    signal.addEventListener('abort', () => enough.abort())
    const timer = setInterval(() => {
      // Counts ticks of a second: the 120th one ends the recording. Aborting again has no effect.
      if (++this.seconds >= longestSeconds) enough.abort()
    }, 1000)
    try {
      const sound = await recorder.record(enough.signal)
      // A sound that arrives after the dialog was aborted is dropped. An empty one counts as no
      // sound.
      if (!signal.aborted) this.hide(sound.size ? sound : undefined)
    } catch (error) {
      console.warn('Not recorded:', error)
      if (signal.aborted) return
      toast(text('microphoneFailed'), { long: true })
      this.hide()
    } finally {
      // Also reached by the early return above. Otherwise the timer would go on counting for a
      // closed dialog.
      clearInterval(timer)
    }
  }

  protected override content() {
    return html`<p role="timer">${formatMinutesSeconds(this.seconds)}</p>`
  }

  protected override footer() {
    return html`<app-button @click=${() => this.enough.abort()}>${text('stopRecording')}</app-button>`
  }

  static override styles = [
    Dialog.styles,
    css`
      p {
        margin: 0;
        color: var(--color-wrong-text);
        font-size: var(--text-3xl);
        font-variant-numeric: tabular-nums;
        text-align: center;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-recording': Recording
  }
}
