/*
 * Plays cards in an endless loop, driven by a timer that ticks once a second. Each tick raises
 * `seen`; when it reaches the chosen time, the card is turned or, if it already was, the next one
 * starts. Turning the card and starting a new one both set `seen` back to 0, so every side gets
 * its own count. Speech, a hidden page and the learner's pause hold the count without stopping the
 * timer, which runs until the dialog's signal aborts.
 */
import { css, html } from 'lit'
import { customElement, property, query, state } from 'lit/decorators.js'
import { keyed } from 'lit/directives/keyed.js'
import type { FlipQuestion } from '../../../shared/questions/kinds/flip'
import { type Topic, UserSetting } from '../../../shared/records'
import { outOf, text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { attempt } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import { player } from '../../data/media/player'
import { keepAwake } from '../../device/screen'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/icon-button'
import { swiped } from '../../widgets/layout/sideways'
import '../../widgets/signs/icons'
import '../../widgets/controls/select'
import type { Select } from '../../widgets/controls/select'
import { useTone } from '../../widgets/topics/topic-picture'
import { useCardLook } from '../parts/card-look'
import '../kinds/flip/flip-card'
import type { FlipCard } from '../kinds/flip/flip-card'
import { heardOf } from '../parts/side'
import { Swipe } from '../parts/swipe'

/** The options for how long each side is shown. */
const times = [3, 4, 5, 6, 7, 8, 9].map(seconds => [seconds, `${seconds} s`] as const)

/**
 * Shows the cards one after the other, first the question, then the answer, and starts again after the
 * last.
 */
@customElement('app-slide-show')
export class SlideShow extends Dialog {
  /**
   * Must have at least one card: `next` divides by the length, and `startCard` reads the front of
   * the current slide.
   */
  @property({ attribute: false }) slides: readonly FlipQuestion[] = []
  @property({ type: Number }) index = 0
  /** Gives the cards their colour. */
  @property({ attribute: false }) topic?: Topic

  /**
   * A copy taken when the element is created. `change` updates it at once, so the show doesn't
   * wait for the setting to be saved.
   */
  @state() private setting = settings()
  /** The number of seconds for which the current side has been shown. */
  @state() private seen = 0
  /**
   * Stands only for the learner's choice to pause. Speech and a hidden page are checked in `tick`
   * and leave this as it is, so the show goes on by itself afterwards.
   */
  @state() private isRunning = true

  /**
   * Looked up anew at each access, which matters because every new index replaces the element.
   */
  @query('app-flip-card') private card?: FlipCard

  protected override look = 'page' as const
  private readonly swipe = new Swipe()

  override show() {
    // Kept and returned at the end rather than awaited: it settles when the dialog closes, and the
    // timer has to start before that.
    const closed = super.show()
    const { signal } = this
    keepAwake(signal)
    const timer = setInterval(() => this.tick(), 1000)
    // Without this, the timer would go on turning cards and reading questions aloud after the page
    // is gone.
    signal.addEventListener('abort', () => {
      clearInterval(timer)
      player.stop()
    })
    useCardLook(this, this.setting)
    void this.startCard()
    return closed
  }

  protected override willUpdate() {
    if (this.topic) useTone(this, this.topic)
    this.heading = `${text('question')} ${outOf(this.index + 1, this.slides.length)}`
  }

  protected override actions() {
    // The setting is a number: 1 means on, and anything else counts as off.
    const isHeard = this.setting.gameWithSound === 1
    return html`<app-icon-button
      icon=${isHeard ? 'sound' : 'mute'}
      label=${text('questionsWithSpeech')}
      .pressed=${isHeard}
      @click=${() => this.change({ gameWithSound: isHeard ? 0 : 1 })}
    ></app-icon-button>`
  }

  protected override content() {
    // The key gives each slide a new card element, so a turned card doesn't pass its state on to
    // the next. A `hint` event pauses the show until the clock button is pressed. Only a positive
    // swipe result has an effect, so swiping never leads back.
    return html`<div
      class="stage"
      @touchstart=${(event: TouchEvent) => this.swipe.begin(event)}
      @touchend=${(event: TouchEvent) => this.swipe.end(event) > 0 && this.next()}
    >
      ${keyed(
        this.index,
        html`<app-flip-card
          .question=${this.slides[this.index]!}
          @change=${this.turned}
          @hint=${this.pause}
        ></app-flip-card>`,
      )}
    </div>`
  }

  protected override footer() {
    const { isRunning, seen, setting } = this
    // Limited to one digit: with 5 seconds per side and 2 seen, the clock shows 3. A stored time
    // of 12 would show 9 until fewer seconds are left.
    const left = Math.min(Math.max(setting.slideShowTime - seen, 0), 9)
    return html`<app-select
        label=${text('secondsPerSide')}
        .options=${times}
        .value=${setting.slideShowTime}
        @change=${({ target }: Event) => this.change({ slideShowTime: (target as Select).value! })}
      ></app-select>
      <button
        class="clock"
        aria-label=${text(isRunning ? 'pause' : 'play')}
        @click=${isRunning ? this.pause : this.resume}
      >
        ${isRunning ? left : html`<app-icon name="play"></app-icon>`}
      </button>
      <app-icon-button icon="next" label=${text('nextQuestion')} @click=${this.next}></app-icon-button>`
  }

  /** Time stops while something is playing and while the page is hidden, for instance on a locked phone. */
  private tick() {
    // Every state but these two holds the count, so a side isn't left in the middle of its speech.
    const isHeard = !['idle', 'paused'].includes(player.status.state)
    if (!this.isRunning || isHeard || document.hidden) return
    this.seen++
    if (this.seen < this.setting.slideShowTime) return
    // With 5 seconds per side, the fifth tick turns the card and the fifth one after that moves
    // on. `seen` isn't reset here after a turn; that is left to the card's `change` event, without
    // which the answer would disappear at the next tick.
    if (this.card?.turned) this.next()
    else this.card?.turn()
  }

  private turned() {
    this.seen = 0
  }

  /**
   * After the last card comes the first: with 12 slides, index 11 gives 12 % 12 = 0. This doesn't
   * touch `isRunning`, so moving on while paused stays paused.
   */
  private next() {
    this.index = (this.index + 1) % this.slides.length
    void this.startCard()
  }

  /** Starts a card. If the question is read aloud, the answer follows one second later. */
  private async startCard() {
    // Speech of the previous card must end first, or it would run on over the new one.
    player.stop()
    this.seen = 0
    const heard = this.setting.gameWithSound === 1 && heardOf(this.slides[this.index]!.front)
    // Only speech that was heard to its end shortens the wait. With 5 seconds per side, `seen`
    // becomes 4, and the next counted tick turns the card. After any other result the count isn't
    // moved forward.
    if (heard && (await player.play(heard)) === 'ended') this.seen = this.setting.slideShowTime - 1
  }

  private pause() {
    player.stop()
    this.isRunning = false
  }

  /**
   * The count continues from where it stood. Speech that `pause` cut off isn't started again.
   */
  private resume() {
    this.isRunning = true
  }

  private change(change: Partial<UserSetting>) {
    // A new object instead of a changed one, since Lit compares by identity to decide whether to
    // render.
    this.setting = UserSetting.copy(this.setting, change)
    void attempt(() => learner().settings.change(change))
    // On the answer side only the time starts again. On the question side the whole card does, so
    // that turning sound on reads the question at once and turning it off silences it.
    if (this.card?.turned) this.seen = 0
    else void this.startCard()
  }

  /**
   * The equal outer columns of the footer keep the clock in the middle, however wide the select
   * is. In a narrow container, the select gets a row of its own.
   */
  static override styles = [
    Dialog.styles,
    css`
      .content {
        --end-room: 0px;
        display: flex;
      }
      .stage {
        --question-size: var(--card-size);
        display: flex;
        flex: 1;
        min-width: 0;
        ${swiped}
      }
      app-flip-card {
        animation: enter var(--calm) var(--ease);
      }
      @keyframes enter {
        from {
          opacity: 0;
          transform: translateX(40px);
        }
      }
      .page footer {
        display: grid;
        grid-template-columns: 1fr auto 1fr;
        align-items: center;
        padding-block: var(--space-2) calc(var(--space-2) + var(--safe-bottom));
        padding-inline: max(var(--space-4), (100% - var(--page-width)) / 2);
      }
      app-select {
        justify-self: start;
      }
      /* For large text on a small phone. */
      @container (max-width: 14rem) {
        .page footer {
          grid-template-columns: 1fr auto;
        }
        app-select {
          grid-column: 1 / -1;
        }
      }
      footer app-icon-button {
        justify-self: end;
        color: var(--color-action);
      }
      .clock {
        display: grid;
        place-items: center;
        width: 56px;
        height: 56px;
        border-radius: 50%;
        background: var(--color-action);
        color: #fff;
        font-size: var(--text-xl);
        font-weight: var(--weight-bold);
        font-variant-numeric: tabular-nums;
      }
      .clock app-icon {
        width: 28px;
        height: 28px;
      }
    `,
  ]
}
