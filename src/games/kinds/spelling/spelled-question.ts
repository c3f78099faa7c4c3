/*
 * Holds what elements for spelled answers share: listening for keys, the front of the card, the
 * row with the right answer, and the styles. While the element is connected, keys pressed on the
 * window are filtered here and handed to press, which a subclass fills in. The front also sets
 * --longest, from which the styles work out the size of the places, so a subclass that shows
 * places has to render it.
 */
import { css, html } from 'lit'
import {
  languageOf,
  type SpellingQuestion,
  type Written,
} from '../../../../shared/questions/kinds/spelling'
import { labelled, text } from '../../../../shared/texts'
import { tagOf } from '../../../../shared/texts/languages'
import { controls } from '../../../widgets/controls/controls'
import { asked, fillsHeight, longestWordOf, paper, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'

/** Base of the elements for questions whose answer is spelled. It appears in a row of places, one for each letter. */
export abstract class SpelledQuestion extends QuestionElement<SpellingQuestion, Written> {
  override get seenPart() {
    return this.lastMark
  }

  /** Lets learners answer on a keyboard without selecting anything first. */
  protected abstract press(key: string): void

  /**
   * An arrow function in a field keeps `this`, and is the same object when the listener is
   * removed.
   */
  private readonly pressed = (event: KeyboardEvent) => {
    const { altKey, ctrlKey, key, metaKey } = event
    const around = this.closest('app-question')?.parentElement
    // Only keys that arrive at the element around the question count, which means that no field or
    // button inside has the focus. composedPath gives the innermost target, even from within an
    // open shadow root. Shortcuts with Alt, Ctrl or Meta are left to the browser; Shift is allowed
    // for capitals.
    if (this.answered || altKey || ctrlKey || metaKey || event.composedPath()[0] !== around) return
    this.press(key)
  }

  override connectedCallback() {
    super.connectedCallback()
    window.addEventListener('keydown', this.pressed)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    // The window outlives this element and would go on sending it keys.
    window.removeEventListener('keydown', this.pressed)
  }

  protected get writtenIn() {
    return tagOf(languageOf(this.question))
  }

  /**
   * False until there is an answer. The comparison is exact apart from outer spaces: for "Hund",
   * the text "Hund " does not differ, but "hund" does.
   */
  protected get differs() {
    return this.answered && this.response?.text.trim() !== this.question.answer
  }

  protected front() {
    const { about, answered, question } = this
    // Words wrap separately, so the longest one decides about the size: "a red house" gives 1, 3
    // and 5, hence 5.
    const lengths = question.answer.split(' ').map(word => word.length)
    this.style.setProperty('--longest', `${Math.max(...lengths)}`)
    return html`<app-side class="front" style=${longestWordOf([question.front.text])} part="front" zoom fills .about=${about} .side=${question.front} ?answered=${answered}></app-side>`
  }

  /** The right answer, letter by letter. */
  protected solution(look = 'place right') {
    const { answer } = this.question
    // As an image with a label, the answer is announced as a whole and not letter by letter.
    // Spreading a word keeps characters outside the basic plane in one piece.
    return html`<div class="places" role="img" aria-label=${labelled(text('correctAnswer'), answer)}>
      ${answer.split(' ').map(word => html`<span class="word" lang=${this.writtenIn}>${[...word].map(letter => html`<span class=${look}>${letter}</span>`)}</span>`)}
    </div>`
  }

  /**
   * The size of a place follows from --longest. On a screen 360px wide with 16px text, 12 letters
   * give 312 / 15.6 = 20px, which is the upper limit, and 16 letters give 312 / 20.8 = 15px.
   */
  static override styles = [
    controls,
    asked,
    fillsHeight,
    paper,
    tones,
    css`
      :host {
        align-items: center;
        gap: var(--space-4);
      }
      .front {
        width: 100%;
      }
      .places {
        display: var(--places-display, flex);
        max-width: 100%;
        flex-wrap: wrap;
        justify-content: center;
        gap: var(--space-2) var(--space-5);
      }
      .word {
        display: flex;
        flex-wrap: wrap;
        gap: 4px;
      }
      .place {
        display: grid;
        place-items: center;
        min-width: 1.1em;
        min-height: 1.6em;
        border-bottom: 3px solid var(--color-control);
        /* Small enough for the longest word in one row. */
        font-size: clamp(0.9rem, (min(100vw, var(--page-width)) - 48px) / (1.3 * var(--longest)), 1.25rem);
        font-weight: var(--weight-medium);
        line-height: 1.3;
        text-align: center;
      }
      /* What follows the answer takes the place of the controls. */
      .ways {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        justify-items: center;
        width: 100%;
      }
      .ways > * {
        grid-area: 1 / 1;
        align-self: start;
        max-width: 100%;
      }
      .later {
        visibility: hidden;
      }
      .right,
      .wrong {
        border-color: var(--tone);
        background: var(--tone-soft);
        color: var(--tone-text);
      }
      @media (max-height: 30rem) {
        :host {
          gap: var(--space-3);
        }
        .front {
          padding-block: var(--space-2);
        }
      }
    `,
  ]
}
