/*
 * Shows a text as a series of sentences that can be read aloud one after another, together with
 * the element for the learner's own recording. When the question changes, willUpdate cuts the text
 * and keeps the words to speak and the content to show for each sentence; render draws from that
 * list. The play button, the slider and a tap on a sentence all lead to readFrom, which moves the
 * current sentence along. A new object marks the latest reading, so that a later tap or a stop
 * makes an older loop give up after its pending sentence.
 */
import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { withPictures } from '../../../../shared/basics/media'
import { plainText } from '../../../../shared/basics/plain-text'
import type { TaskQuestion } from '../../../../shared/questions/kinds/writing'
import { text } from '../../../../shared/texts'
import { directionOf } from '../../../../shared/texts/direction'
import { tagOf } from '../../../../shared/texts/languages'
import { ui } from '../../../core/ui'
import { player } from '../../../data/media/player'
import { canSpeak } from '../../../data/media/speak'
import { speech } from '../../../device/speech'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/controls/icon-button'
import { wordLine } from '../../../widgets/media/markup'
import { sanitise } from '../../../widgets/media/sanitise'
import { fillsHeight, longestWordOf } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'
import '../writing/task'
import { sentencesOf } from './sentences'
import './voice'

/** A text that is read aloud sentence by sentence, and that the learner can record. */
@customElement('app-speaking-question')
export class SpeakingQuestionView extends QuestionElement<TaskQuestion<'speaking'>, true> {
  override readonly scrolls = true

  /**
   * Counts from 0, while the slider and the counter show it from 1. It is kept when reading
   * pauses, so that play continues with the same sentence.
   */
  @state() private current = 0
  @state() private isReading = false

  /** The sentences with their rendered content. Empty if the text contains a table. */
  private sentences: readonly { text: string; shown: DocumentFragment | Element }[] = []
  /**
   * Identifies the latest reading. It is no state, since nothing on the screen depends on it.
   */
  private run?: object

  protected override willUpdate(changed: PropertyValues<this>) {
    // Moving to the next sentence also causes an update. The list is kept then, so that the same
    // nodes stay in place.
    if (!changed.has('question')) return
    const { text } = this.question.front
    // Cuts inside a table would tear its tags apart. With an empty list, render leaves the whole
    // text to the side and hides both the paragraph and the reader.
    this.sentences = text.includes('<table')
      ? []
      : sentencesOf(withPictures(text)).map(sentence => {
          // An element can be inserted again when the template around it changes, while a fragment
          // is empty after its first insertion.
          const shown = document.createElement('span')
          shown.append(sanitise(sentence))
          return { text: plainText(sentence), shown }
        })
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    // Silences the player, and keeps a waiting readFrom from going on to the next sentence.
    this.stop()
  }

  protected override render() {
    const { answered, question, sentences } = this
    const { card, front } = question
    // The first sentence stands for the whole text when looking for a voice. The length is checked
    // before, as there may be no sentence at all.
    const isRead =
      speech.isHere && sentences.length > 0 && canSpeak(sentences[0]!.text, front.language)
    // The side appears for a picture or a sound, or if there are no sentences. Its text is emptied
    // when the paragraph shows the sentences, so that nothing appears twice.
    return html`<app-task style=${longestWordOf([front.text])} .card=${card} ?answered=${answered} @done=${() => this.respond(true)}>
      ${isRead ? this.reader() : nothing}
      ${
        sentences.length && !front.image && !front.sound
          ? nothing
          : html`<app-side
              zoom
              .side=${{ ...front, language: 0, text: sentences.length ? '' : front.text }}
            ></app-side>`
      }
      <p
        data-words
        lang=${tagOf(front.writtenIn)}
        dir=${directionOf(plainText(front.text), tagOf(front.writtenIn))}
        ?hidden=${!sentences.length}
      >${sentences.map((_, index) => this.sentence(index, isRead))}</p>
      <app-voice slot="work" .cardId=${card.id!} .given=${card.backSound}></app-voice>
    </app-task>`
  }

  /**
   * The slider reacts to the change event, so reading starts when it is released and not at every
   * step on the way. With five sentences, letting go at 3 calls readFrom(2) and shows 3/5.
   */
  private reader() {
    const { current, isReading, sentences } = this
    return html`<div class="reader">
      <app-icon-button
        icon=${isReading ? 'pause' : 'play'}
        label=${text(isReading ? 'pause' : 'listen')}
        @click=${() => (isReading ? this.stop() : this.readFrom(current))}
      ></app-icon-button>
      <input
        type="range"
        aria-label=${text('sentence')}
        min="1"
        max=${sentences.length}
        .value=${String(current + 1)}
        @change=${({ target }: Event) => this.readFrom(Number((target as HTMLInputElement).value) - 1)}
      />
      <span>${current + 1}/${sentences.length}</span>
    </div>`
  }

  private sentence(index: number, isRead: boolean) {
    const { shown } = this.sentences[index]!
    // The space after the closing tag separates the sentences, since sentencesOf has trimmed them.
    if (!isRead) return html`<span>${shown}</span> `
    // A span has no keyboard behaviour of its own, so Enter and the space bar are handled here.
    // Without preventDefault, the space bar would also scroll the page.
    return html`<span
        class="sentence"
        role="button"
        tabindex="0"
        aria-current=${this.isReading && index === this.current}
        @click=${() => this.readFrom(index)}
        @keydown=${(event: KeyboardEvent) => {
          if (event.key !== 'Enter' && event.key !== ' ') return
          event.preventDefault()
          void this.readFrom(index)
        }}
        >${shown}</span
      > `
  }

  /** Reads from this sentence to the end, then returns to the first one. */
  private async readFrom(index: number) {
    const run = {}
    this.run = run
    this.isReading = true
    for (const [position, { text: words }] of this.sentences.entries()) {
      // Positions are those of the full list, so that current fits the slider even if reading
      // starts in the middle.
      if (position < index) continue
      this.current = position
      const ending = await player.play({ text: words, languageId: this.question.front.language })
      // Another sentence was tapped, or the question is gone.
      if (this.run !== run) return
      // Any other ending leaves current where it is, so that play tries this sentence again. A
      // message is shown for a failure, but not for a stop.
      if (ending === 'ended') continue
      this.isReading = false
      if (ending === 'failed') ui.toast(text('readInstead'))
      return
    }
    this.current = 0
    this.isReading = false
  }

  private stop() {
    // Cleared before the player stops, so that the waiting readFrom finds another run and changes
    // nothing. The player is shared with the voice element, hence it is stopped only if this view
    // is reading.
    this.run = undefined
    if (this.isReading) player.stop()
    this.isReading = false
  }

  static override styles = [
    controls,
    fillsHeight,
    css`
      .reader {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        margin: calc(-1 * var(--space-2)) 0 0 calc(-1 * var(--space-2));
        color: var(--card-color, var(--color-action));
        font-size: var(--text-s);
        font-variant-numeric: tabular-nums;
      }
      input {
        flex: 1;
        min-width: 0;
        height: var(--touch);
        accent-color: var(--color-action);
      }
      app-side {
        --picture-height: min(26dvh, 14rem);
      }
      p {
        margin: 0;
        overflow-wrap: anywhere;
        ${wordLine}
      }
      /* Beside the text, as high as it. */
      @media (min-width: 62rem) {
        app-voice {
          box-sizing: border-box;
          padding: var(--space-6);
          border: 2px solid var(--color-line);
          border-radius: var(--radius-l);
          background: var(--color-surface);
        }
      }
      .sentence {
        border-radius: var(--radius-s);
        cursor: pointer;
        transition: background var(--fast);
      }
      .sentence[aria-current='true'] {
        background: var(--color-surface);
        color: var(--color-action-pressed);
        box-decoration-break: clone;
      }
    `,
  ]
}
