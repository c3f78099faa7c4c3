/*
 * Lets the learner type the answer to a spelling question, with buttons for some letters below the
 * field. Every change goes through `write`, which responds with a draft, and Enter or the send
 * button goes through `send`, which adds `isSent`. The text in the response then comes back into
 * the field, into the places above it and, after the answer, into the marked line that `given`
 * draws.
 */
import { css, html, nothing } from 'lit'
import { customElement, query } from 'lit/decorators.js'
import { classMap } from 'lit/directives/class-map.js'
import { isAdmin } from '../../../../shared/people/users'
import { offeredLetters, spelling } from '../../../../shared/questions/kinds/spelling'
import { text } from '../../../../shared/texts'
import { standsApart } from '../../../../shared/texts/letters'
import { currentUser } from '../../../core/session'
import { settings } from '../../../core/settings'
import { ui } from '../../../core/ui'
import '../../../widgets/controls/icon-button'
import '../../../widgets/signs/icons'
import '../../../widgets/controls/text-field'
import type { TextField } from '../../../widgets/controls/text-field'
import { SpelledQuestion } from './spelled-question'

/** The most letters that get a place each. */
const mostPlaces = 30

/** The answer is typed. */
@customElement('app-typed-question')
export class TypedQuestionView extends SpelledQuestion {
  protected override nextControl = 'app-text-field'

  /**
   * Missing before the first render, and again once the question is answered without `wasOpen`, as
   * the field is then not rendered. The handlers inside `input` can use `!`, because they exist
   * only together with the field, but `press` can't.
   */
  @query('app-text-field') private field?: TextField

  protected override render() {
    const { answered, differs } = this
    const { answer } = this.question
    // For long answers, places for the letters are no help.
    const hasPlaces = answer.length <= mostPlaces && !answer.includes(' / ') && standsApart(answer)
    // The places are drawn only while `differs` is false; otherwise the solution stands there.
    // That is why `places` can mark every place as right after the answer without comparing
    // letters.
    return html`${this.front()}
      ${hasPlaces ? (differs ? this.solution() : this.places()) : nothing}
      <div class="ways">
        ${answered && !this.wasOpen ? nothing : html`<div class=${answered ? 'later' : ''}>${this.input()}</div>`}
        <p class="given later" aria-hidden="true"><span lang=${this.writtenIn}>${answer}</span><app-icon name="right"></app-icon></p>
        ${answered ? this.given() : nothing}
      </div>
      <p class=${classMap({ answer: true, later: !differs, spare: hasPlaces })}><b>${text('label', text('correctAnswer'))}</b> <bdi lang=${this.writtenIn}>${answer}</bdi></p>`
  }

  /** What was typed, one place for each letter; there is a gap between words. */
  private places() {
    // Without NFC, an "e" followed by a combining accent would take two places instead of one.
    // Leading spaces would move every letter to the right, so they are cut off.
    const typed = [...(this.response?.text.normalize('NFC').trimStart() ?? '')]
    // Counts through the typed text, including the space after each word. For "to be", the places
    // read characters 0, 1, 3 and 4. If the space is left out, "tobe" shows "e" in the place of
    // the "b". Places beyond the typed text stay empty, and typed letters beyond the answer aren't
    // shown here.
    let position = 0
    return html`<div class="places" aria-hidden="true">
      ${this.question.answer.split(' ').map(word => {
        const places = [...word].map(
          () =>
            html`<span class=${this.answered ? 'place right' : 'place'}>${typed[position++]?.trim()}</span>`,
        )
        position++
        return html`<span class="word" lang=${this.writtenIn}>${places}</span>`
      })}
    </div>`
  }

  /**
   * For admins, the placeholder is the answer itself, so the check must stay in front of it.
   */
  private input() {
    return html`<div class="input">
      <app-text-field
        exact
        .value=${this.response?.text ?? ''}
        placeholder=${isAdmin(currentUser()) ? this.question.answer : text(this.question.front.isHeard ? 'listenAndRewrite' : 'enterYourAnswer')}
        @input=${this.write}
        @enter=${this.send}
      ></app-text-field>
      <app-icon-button icon="send" label=${text('send')} @click=${this.send}></app-icon-button>
    </div>
    ${this.letters()}`
  }

  /**
   * A combining mark gets a dotted circle on its button, because it has no letter to sit on.
   * `insert` still receives the mark alone.
   */
  private letters() {
    // The pointer is asked on each render, so a change shows only with the next one. A coarse
    // pointer is taken as a sign that there is no keyboard.
    const letters = offeredLetters(this.question, {
      again: this.again,
      hasKeys: !matchMedia('(pointer: coarse)').matches,
      language: settings().nativeLangId,
    })
    // An answer of digits only, such as "1984", gets no letter buttons.
    if (!letters.length || /^\d+$/.test(this.question.answer)) return nothing
    // The text field keeps the focus, so that the on-screen keyboard stays open.
    return html`<div class="letters" lang=${this.writtenIn} @pointerdown=${(event: Event) => event.preventDefault()}>
      ${letters.map(letter => html`<button class="paper" @click=${() => this.insert(letter)}>${/\p{M}/u.test(letter) ? `◌${letter}` : letter}</button>`)}
    </div>`
  }

  private insert(letter: string) {
    this.field!.insert(letter)
    // Must follow the insertion, since `write` reads the whole value from the field.
    this.write()
  }

  /** The typed answer, where it was typed. */
  private given() {
    const given = this.response?.text.trim()
    if (!given) return nothing
    // Judges the trimmed text as if it had been sent. If `judge` returns nothing, the mark is
    // `wrong`.
    const isRight = spelling.judge(this.question, { text: given, isSent: true })?.right
    const mark = isRight ? 'right' : 'wrong'
    return html`<p class="given ${mark}">
      <span class="said">${text('yourAnswer')}</span><bdi lang=${this.writtenIn}>${given}</bdi><app-icon name=${mark}></app-icon>
    </p>`
  }

  private write() {
    // Leaves out `isSent`, so that typing alone doesn't hand in the answer.
    this.respond({ text: this.field!.value })
  }

  private send() {
    const { value } = this.field!
    // Only the check uses the trimmed text; the value is sent as typed. Blank input leads to a
    // hint and leaves the response alone.
    if (value.trim()) this.respond({ text: value, isSent: true })
    else ui.toast(text('enterYourAnswer'))
  }

  protected override press(key: string) {
    // Printable keys have names of one character, while "Shift" or "Enter" are longer and don't
    // move the focus.
    if (key.length === 1) this.field?.focus()
  }

  /**
   * `.spare.later` has to come after `.answer.later`. Both selectors weigh the same, so the order
   * decides that the line with the correct answer is hidden when it has both classes.
   */
  static override styles = [
    ...SpelledQuestion.styles,
    css`
      .letters {
        display: flex;
        flex-wrap: wrap;
        justify-content: center;
        gap: var(--space-2);
        margin-top: var(--space-2);
      }
      .letters button {
        min-width: var(--touch);
        min-height: var(--touch);
        border-radius: var(--radius-m);
        font-size: 1.125rem;
        text-align: center;
      }
      .ways > :has(.input),
      .given {
        width: min(100%, 28rem);
      }
      .input {
        display: flex;
        align-items: center;
        gap: var(--space-1);
      }
      app-text-field {
        flex: 1;
        min-width: 0;
        font-size: 1.125rem;
      }
      app-icon-button {
        display: var(--send-display, inline-flex);
        color: var(--color-action);
      }
      p {
        margin: 0;
        font-size: max(1rem, 0.75 * var(--question-size));
        line-height: 1.35;
        text-align: center;
        overflow-wrap: anywhere;
      }
      .answer.later {
        display: var(--later-display, block);
      }
      .spare {
        display: var(--answer-display, none);
      }
      .spare.later {
        display: none;
      }
      /* The text stays where it was typed. There is a place for one that is as long as the answer. */
      .given {
        display: flex;
        align-items: safe center;
        gap: var(--space-2);
        box-sizing: border-box;
        min-height: 48px;
        padding: 0 15px;
        border: 2px solid;
        border-radius: var(--radius-m);
        font-size: 1.125rem;
        line-height: var(--line-tight);
        text-align: start;
      }
      .given:not(.later) {
        height: 0;
        min-height: 100%;
        overflow: auto;
      }
      .given app-icon {
        flex: none;
        margin-inline-start: auto;
      }
    `,
  ]
}
