import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { wordsIn } from '../../../shared/basics/find-words'
import { mediaAddress, withPictures } from '../../../shared/basics/media'
import { plainText } from '../../../shared/basics/plain-text'
import type { Side } from '../../../shared/questions/parts/sides'
import { labelled, text } from '../../../shared/texts'
import { tagOf } from '../../../shared/texts/languages'
import { hearsWords } from '../../core/settings'
import type { Heard } from '../../data/media/player'
import { canSpeak } from '../../data/media/speak'
import { controls } from '../../widgets/controls/controls'
import { showAlert } from '../../widgets/dialogs/alert'
import '../../widgets/media/markup'
import '../../widgets/media/picture'
import '../../widgets/media/sound'
import { emblem } from './card-look'

/** Long texts are left-aligned, since centred paragraphs are hard to read. */
const isLong = (text: string) => wordsIn(text).length > 14

/** A few words don't tell what is asked about them. Those with a language are to be translated. */
const isBare = ({ language, text }: Side) =>
  !language && /^[\p{L}'-]+( [\p{L}'-]+)?$/u.test(text.trim())

/** The recording of a side, or its text if it can be read aloud. */
export function heardOf({ language, sound, text }: Side): Heard | undefined {
  if (sound) return { sound }
  return canSpeak(text, language) ? { text, languageId: language } : undefined
}

/** Shows the text and the picture of one side of a card. */
@customElement('app-side')
export class SideView extends LitElement {
  @property({ attribute: false }) side!: Side
  /**
   * Set for the question, not for answers: a tap on the picture enlarges it, and a tap on the text
   * reads it aloud.
   */
  @property({ type: Boolean }) zoom = false
  /** Set for a question in a game: words are read aloud without a tap, if the learner wants it. */
  @property({ type: Boolean }) speaks = false
  /** Seconds until the recording starts. */
  @property({ type: Number }) countdown = 0
  /** Set if the element fills the card of a question: the picture takes the height that is left. */
  @property({ type: Boolean }) fills = false
  /** What is asked about a question that is only a word. */
  @property() about?: string
  /** After the answer, text that was only played is shown as well. */
  @property({ type: Boolean }) answered = false
  /** The part of the played text to show, if the answers show the rest. */
  @property() rest?: string
  /** The picture's text alternative. It doesn't describe the picture, which might give away the answer. */
  @property() picture = text('picture')

  /** The module for text that is played, loaded when it is needed. */
  private coming?: Promise<unknown>

  /** Without a picture of its own, a short question stands below that of its topic. */
  private get isShort() {
    const { fills, side } = this
    return fills && !side.image && !side.isHeard && !isLong(side.text)
  }

  protected override willUpdate() {
    this.toggleAttribute('short', this.isShort)
  }

  protected override render() {
    const { side } = this
    // The text of an answer says what the picture shows.
    const alt = this.zoom || !side.text ? this.described() : ''
    const picture = html`<app-picture .src=${mediaAddress(side.image)} .alt=${alt}></app-picture>`
    return html`
      ${this.isShort ? html`<div class="emblem"><div></div></div>` : nothing}
      ${this.about && this.isShort && isBare(side) ? html`<p>${this.about}</p>` : nothing}
      ${side.image && this.zoom ? html`<button class="picture" @click=${this.enlarge}>${picture}</button>` : nothing}
      ${side.image && !this.zoom ? picture : nothing}
      ${side.isHeard && this.zoom ? this.played() : this.written()}
    `
  }

  /** What a word means can be told from a sentence in which it is missing. */
  private described() {
    const { picture } = this
    const { example = '', word = '' } = this.side.pictured ?? {}
    const written = new RegExp(`\\b${word.replace(/\W/g, '.')}\\b`, 'gi')
    return example
      ? labelled(picture, plainText(example).replace(written, `(${text('gap')})`))
      : picture
  }

  private played() {
    const { answered, countdown, rest, side } = this
    this.coming ??= import('./heard-side')
    return html`<app-heard-side .side=${side} .rest=${rest} .countdown=${countdown} ?answered=${answered}></app-heard-side>`
  }

  private written() {
    const { side } = this
    const heard = this.zoom && heardOf(side)
    return html`${side.text ? html`<app-markup class=${isLong(side.text) ? 'long' : ''} lang=${tagOf(side.writtenIn)} .text=${withPictures(side.text)}></app-markup>` : nothing}
      ${heard ? html`<app-sound .heard=${heard} .countdown=${side.sound ? this.countdown : 0} .autoplay=${this.speaks && !this.answered && 'text' in heard && hearsWords()}></app-sound>` : nothing}`
  }

  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    await this.coming
    await this.renderRoot.querySelector('app-heard-side')?.updateComplete
    await this.renderRoot.querySelector('app-markup')?.updateComplete
    return done
  }

  private enlarge(event: Event) {
    event.stopPropagation()
    const { image } = this.side
    void showAlert({
      title: text('content'),
      text: html`<app-picture style="--picture-height: 70dvh; width: 100%" .src=${mediaAddress(image)} .alt=${this.picture}></app-picture>`,
    })
  }

  static override styles = [
    controls,
    emblem,
    css`
      :host {
        display: grid;
        gap: var(--space-3);
        min-width: 0;
      }
      /* Answers are left-aligned. */
      :host(:not([zoom])) {
        display: flex;
        align-items: center;
      }
      :host(:not([zoom])) app-picture {
        flex: none;
        width: var(--picture-width, 80px);
      }
      button {
        display: grid;
        border-radius: var(--radius-m);
      }
      .long {
        text-align: start;
      }
      app-sound {
        justify-self: center;
        color: var(--card-color, var(--color-action));
      }
      app-picture {
        height: var(--picture-height);
      }
      :host([fills]) {
        display: flex;
        flex-direction: column;
        justify-content: center;
      }
      :host([short]) {
        max-height: 26rem;
      }
      /* Keeps the text near the middle where there is no room for the picture. */
      :host([short])::after {
        display: var(--topic-picture-display, none);
        flex: 0.25 1 0;
        max-height: 31px;
        margin-top: calc(-1 * var(--space-3));
        content: "";
      }
      @media (min-width: 44rem) and (min-height: 40rem) {
        :host([short]) {
          max-height: 34rem;
        }
        :host([short]) app-markup {
          font-size: var(--short-text-size, 1.3em);
        }
      }
      p {
        margin: 0 0 calc(-1 * var(--space-3));
        color: var(--card-color, var(--color-text-soft));
        font-size: max(var(--text-s), 0.6em);
      }
      :host([fills]) .picture {
        position: relative;
        flex: 1 0 var(--least-picture, 88px);
      }
      :host([fills]) .picture app-picture {
        --picture-height: 100%;
        position: absolute;
        inset: 0;
        grid-template: 100% / 100%;
      }
      :host([fills]) app-sound {
        align-self: center;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-side': SideView
  }
}
