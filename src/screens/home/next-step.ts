/*
 * Shows one of four states on the home screen: a placeholder while loading, a big button for the
 * next step, a panel saying that the day is done, or at most a short line about today's practice.
 * Each render asks stepOf for the step from today's numbers and the next topic, then builds the
 * matching button and places it either alone or inside the panel. The component changes no data
 * itself. A tap sends the event 'go-on' with the topic, and whoever listens starts the game.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { standingIn } from '../../../shared/learning/topics'
import { outOf, text } from '../../../shared/texts'
import type { Today } from '../../games/asking/today'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/signs/icons'
import '../../widgets/signs/progress-bar'
import { fitWords, longestWord } from '../../widgets/layout/fit-words'
import { tell } from '../../widgets/tell'
import { nameLanguage } from '../../widgets/topics/name-language'
import '../../widgets/topics/topic-picture'
import { stepOf } from '../../games/asking/next-game'
import { type Next, pathOf } from '../../games/asking/next-topic'
import { useTone } from '../../widgets/topics/topic-picture'

/**
 * One template for both kinds of button. The styles give it its size and colours by where it
 * stands, in .big or in .more.
 */
const play = html`<span class="play"><app-icon name="play" filled></app-icon></span>`

/**
 * The recommended next step. Its game has due questions and new ones; the button names what most of them are. It is
 * highlighted until the day's work is done.
 */
@customElement('app-next-step')
export class NextStep extends LitElement {
  /**
   * With declare this exists for the type checker alone and leaves no field at run time. The topic
   * is optional because a review can be started when there is no next topic.
   */
  declare readonly tells: { 'go-on': { next?: Next } }

  /**
   * Undefined when there is no topic to go on with; due questions can still be offered then.
   */
  @property({ attribute: false }) next?: Next
  /** Whether the learner has answered all questions at least once. */
  @property({ type: Boolean }) isSeen = false
  /** Undefined while loading. */
  @property({ attribute: false }) today?: Today

  /**
   * Runs before each render, but calls useTone only when another topic has been set. When the
   * topic is taken away, useTone isn't called.
   */
  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('next') && this.next) useTone(this, this.next.topic)
  }

  /**
   * The cases are told apart in order: loading, nothing to say, a step for today, the day done.
   * The attribute is set before the first return so that it is brought up to date in every case,
   * also when an earlier render has set it.
   */
  protected override render() {
    const { next, today } = this
    // Stays undefined while today is loading, as well as when stepOf finds nothing to do.
    const step = today && stepOf(today, next)
    // While today is loading this can be true too, so the lines below can't take it alone as a
    // sign of an empty day. The attribute also needs practised to be exactly 0, which undefined is
    // not, and the placeholder is returned before hasNothing is asked.
    const hasNothing = !step && !today?.isDone && !this.isSeen
    // The topics then get its room.
    this.toggleAttribute('empty', hasNothing && today?.practised === 0)
    // The placeholder has a fixed height in the narrow layout, so that the topics below move less
    // when the button arrives.
    if (!today) return html`<div class="waiting"></div>`
    // With 5 questions practised this leaves the one line about them. With 0 it renders nothing,
    // and the attribute 'empty' is set on the host.
    if (hasNothing) return this.practised(today)
    // Decides the look of the offer: big and dark while the day's work is open, small inside the
    // panel once it is done.
    const isBig = !today.isDone
    // The assertion on next relies on stepOf answering 'learn' only when it was given a topic. Any
    // other answer than these two offers nothing.
    const offer =
      step === 'review'
        ? this.review(today.due, isBig)
        : step === 'learn'
          ? this.topic(next!, isBig)
          : nothing
    // The panel also appears when the day isn't marked as done but no step is left and isSeen is
    // true. Example: step undefined, isDone false, isSeen true makes hasNothing false and ends
    // here, with an empty offer.
    return isBig && step ? html`${offer} ${this.practised(today)}` : this.done(today, offer)
  }

  /**
   * Builds the button for due questions. It names their number and no topic, yet passes on the
   * next topic, if there is one, with the event. The attribute data-step is present only on the
   * big form.
   */
  private review(due: number, isBig: boolean) {
    return html`<button
      class=${isBig ? 'big' : 'more'}
      ?data-step=${isBig}
      @click=${() => tell(this, 'go-on', { next: this.next })}
    >
      <span class="texts">
        <small>${text('today')}</small>
        <strong>${text('questionsDueToday', due)}</strong>
        <small>${text('startNow')}</small>
      </span>
      ${play}
    </button>`
  }

  /**
   * Builds the button for a topic. A topic with progress is continued, one without is started. The
   * path of its folders is shown only in the big form, as the small one has little room.
   */
  private topic(next: Next, isBig: boolean) {
    const { topic } = next
    // The bar is filled by percent in every edition; only its label differs. With 3 of 8 levels
    // reached, an edition that shows levels passes 3 and 8 to outOf, while another one labels the
    // bar with the percentage.
    const { levels, reached, percent } = standingIn(topic)
    return html`<button
      class=${isBig ? 'big' : 'more'}
      ?data-step=${isBig}
      @click=${() => tell(this, 'go-on', { next })}
    >
      <span class="texts">
        <small>${text(topic.progress ? 'continueButton' : 'startNow')}</small>
        <strong class="fits" lang=${nameLanguage(topic)} style=${longestWord(topic.name)}>${topic.name}</strong>
        ${isBig ? html`<small>${pathOf(next)}</small>` : nothing}
      </span>
      <span class="sign"><app-topic-picture .topic=${topic}></app-topic-picture>${play}</span>
      <app-progress-bar
        .value=${percent}
        .label=${EditionConfig.showsLevels ? outOf(reached, levels) : text('percent', percent)}
        .spoken=${EditionConfig.showsLevels ? text('levelsReached', levels, reached) : ''}
      ></app-progress-bar>
    </button>`
  }

  /**
   * Puts the message about the finished day above the offer. The status must stay the section's
   * first and, without an offer, its only element: the wide layout finds it with :only-child and
   * then lets it fill the whole poster.
   */
  private done({ practised }: Today, offer: unknown) {
    return html`<section>
      <div role="status">
        <app-icon name="check"></app-icon>
        <span class="texts">
          <strong class="fits" style=${longestWord(text('todayDone'))}>${text('todayDone')}</strong>
          ${practised > 0 ? html`<small>${text('practicedToday', practised)}</small>` : nothing}
        </span>
      </div>
      ${offer}
    </section>`
  }

  /**
   * Used below the big button and on its own when there is no step. The done panel has its own
   * version of the count, so the two don't appear together.
   */
  private practised({ practised }: Today) {
    return practised > 0
      ? html`<p><app-icon name="right"></app-icon>${text('practicedToday', practised)}</p>`
      : nothing
  }

  /**
   * The component's own rules come last and win over the shared ones of equal weight. The host is
   * a size container, so cqi and the container queries measure the component and not the window:
   * at a host width of 320px, 22cqi gives a picture of 70.4px, between the limits of 60 and 84. In
   * .more, the sign has display: contents so that picture and play button become cells of the
   * button's grid. The rules for wide windows stand last because they undo several of the earlier
   * ones.
   */
  static override styles = [
    controls,
    fitWords,
    css`
      :host {
        display: grid;
        container-type: inline-size;
        gap: var(--space-3);
      }
      button {
        width: 100%;
        border-radius: var(--radius-l);
        transition: transform var(--fast);
      }
      button:active {
        transform: scale(0.985);
      }
      .big,
      section {
        background: var(--color-dark);
        color: var(--color-on-dark);
      }
      .big,
      [role] {
        --color-text-soft: var(--color-on-dark-soft);
        display: flex;
        align-items: center;
        gap: var(--space-3) var(--space-4);
        padding: var(--space-4) 20px;
      }
      .big {
        --color-sunken: var(--color-dark-raised);
        flex-wrap: wrap;
      }
      section {
        padding: var(--space-2);
        border-radius: var(--radius-l);
      }
      [role] {
        padding: var(--space-3);
      }
      [role] app-icon {
        width: 48px;
        height: 48px;
        padding: 12px;
        border-radius: 50%;
        background: var(--color-theme);
        color: var(--color-dark);
      }
      .more {
        --color-sunken: var(--color-surface);
        --progress-color: var(--subject);
        display: grid;
        grid-template: auto auto / auto minmax(0, 1fr) auto;
        align-items: center;
        gap: var(--space-1) var(--space-3);
        padding: var(--space-3);
        border-radius: var(--radius-m);
        background: var(--subject-soft);
        color: var(--color-text);
      }
      .waiting {
        height: 132px;
      }
      .texts {
        display: grid;
        flex: 1 1 7.5rem;
        container-type: inline-size;
        gap: 2px;
        min-width: 0;
      }
      strong {
        --largest: var(--text-xl);
        font-size: var(--largest);
        line-height: var(--line-tight);
        overflow-wrap: anywhere;
      }
      .more strong {
        --largest: var(--text-l);
      }
      small {
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      small:empty {
        display: none;
      }
      .play {
        display: grid;
        place-items: center;
        width: 56px;
        height: 56px;
        border-radius: 50%;
        background: var(--color-theme);
        color: var(--color-dark);
      }
      .sign {
        display: flex;
        align-items: end;
      }
      .big app-topic-picture {
        font-size: clamp(60px, 22cqi, 84px);
      }
      .big .sign .play {
        z-index: 1;
        margin: 0 -8px -8px -28px;
        box-shadow: 0 0 0 4px var(--color-dark);
      }
      /* With large text, both stand below the name, where there is room for the whole picture. */
      @container (width < 14rem) {
        .big .sign .play {
          margin-left: var(--space-2);
        }
      }
      .more .sign {
        display: contents;
      }
      .more :is(app-topic-picture, .play) {
        grid-row: 1 / 3;
      }
      .more app-topic-picture {
        font-size: 56px;
      }
      .more :is(.texts, app-progress-bar) {
        grid-column: 2;
      }
      .more .play {
        grid-column: 3;
        width: var(--touch);
        height: var(--touch);
        background: var(--color-surface);
        color: var(--color-action);
      }
      /* With large text on a small phone, the name needs the room. */
      @container (width < 10rem) {
        .more app-topic-picture {
          display: none;
        }
      }
      .play app-icon {
        width: 24px;
        height: 24px;
      }
      app-progress-bar {
        flex: 1 0 100%;
      }
      p {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        margin: 0;
        padding-inline: var(--space-1);
        color: var(--color-right-text);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
      }
      /* A poster beside the topics, as high as they are. */
      @media (min-width: 62rem) {
        :host,
        section {
          display: flex;
          flex-direction: column;
        }
        .big,
        section,
        .more,
        .waiting {
          flex: 1 1 auto;
          min-height: 0;
        }
        .big,
        .more {
          display: flex;
          flex-flow: column;
          align-items: stretch;
          gap: var(--space-3);
          padding: var(--space-5);
        }
        .more {
          padding: var(--space-4);
          border-radius: var(--radius-m);
        }
        :is(.big, .more) .texts {
          flex: none;
        }
        :is(.big, .more) strong {
          --largest: var(--text-2xl);
        }
        .more strong {
          --largest: var(--text-xl);
        }
        :is(.big, .more) .sign {
          display: grid;
          flex: 1;
          grid-template: minmax(0, 1fr) / minmax(0, 1fr);
          place-items: center;
          min-height: 0;
        }
        :is(.big, .more) app-topic-picture {
          grid-area: 1 / 1;
          font-size: min(11rem, 24dvh);
        }
        :is(.big, .more) .sign .play {
          grid-area: 1 / 1;
          place-self: end;
          margin: 0;
        }
        :is(.big, .more) .play {
          width: 64px;
          height: 64px;
        }
        .big > .play {
          align-self: end;
          margin-top: auto;
        }
        /* When nothing comes next, the poster says how the day went. */
        [role]:only-child {
          flex: 1;
          flex-direction: column;
          justify-content: center;
          gap: var(--space-5);
          text-align: center;
        }
        [role]:only-child app-icon {
          width: 8rem;
          height: 8rem;
          padding: 2rem;
        }
        [role]:only-child .texts {
          flex: none;
          width: 100%;
        }
        .more .play {
          box-shadow: var(--shadow-1);
        }
        app-progress-bar {
          flex: none;
        }
      }
    `,
  ]
}

/**
 * Lets TypeScript know the element by its tag, so that createElement and querySelector return the
 * class.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-next-step': NextStep
  }
}
