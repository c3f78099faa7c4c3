/*
 * Renders the end of a game: the score, the progress in the played topic, an exam score where
 * there is one, and the next steps. Whoever shows the view sets its properties; the methods here
 * only read them and turn clicks into tells, so deciding what follows is left to the listener.
 * content() puts the cards side by side and footer() weighs the questions still due today against
 * going on with the topic. The heading of the score and the spoken announcement share outcome(),
 * so they can't differ. score and today have no default and must be set before these methods run.
 */
import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Bucket, BucketCounts } from '../../../shared/learning/buckets'
import type { ScoreData, Topic } from '../../../shared/records'
import { amount, markupText, text } from '../../../shared/texts'
import { displayName } from '../../core/session'
import { partScoresOf } from '../../data/study/standing'
import { cardScreen, View } from '../../frame/view'
import '../../widgets/topics/bucket-picker'
import { pictureAddress } from '../../core/picture-address'
import type { Today } from '../../games/asking/today'
import type { BucketPicker } from '../../widgets/topics/bucket-picker'
import '../../widgets/controls/button'
import '../../widgets/media/markup'
import '../../widgets/signs/icons'
import '../../widgets/signs/progress-bar'
import '../../widgets/signs/progress-ring'
import '../../widgets/people/score-panel'
import { tell } from '../../widgets/tell'
import '../../widgets/topics/topic-picture'
import { useTone } from '../../widgets/topics/topic-picture'
import { confetti, confettiLook } from './confetti'

/**
 * The figures of one game. The number of wrong answers is not stored but worked out as total minus
 * corrects, so corrects must not exceed total.
 */
export interface Score {
  /**
   * May be 0: the progress ring then divides by 1 instead and shows 0.
   */
  total: number
  /** Whether these are questions about passages, while the topic's boxes have the passages. */
  isOfPassages: boolean
  corrects: number
  /**
   * May be negative. The plus sign is added for 0 and above only.
   */
  points: number
  /**
   * A plain number, formatted by row().
   */
  experience: number
  seconds: number
}

/** The learner's progress in the played topic. */
export interface TopicResult {
  /**
   * Shown as the heading of the topic card, where long words may break anywhere.
   */
  name: string
  /** The name of the level. */
  title: string
  /**
   * Part of the picture's file name, so 'funny' loads images/icon/funny.png. It has no effect
   * while title is empty, because the picture sits in the title's paragraph.
   */
  mood?: 'funny' | 'worry'
  /**
   * Drives both the bar and its label, so the two agree.
   */
  percent: number
  /**
   * Without counts the topic card has neither the bucket picker nor the invitation to repeat wrong
   * answers.
   */
  counts?: BucketCounts
  /** What is left to do until the topic is completed. */
  hint?: string
}

/** From this many wrong answers in the topic on, the learner is invited to repeat them. */
const manyWrong = 10

/** The result of a game, the progress in the topic, and the next steps. */
@customElement('app-result')
export class ResultView extends View {
  /**
   * Exists for the type checker only: declare creates no field at run time. The picker's tells are
   * included because this view adds no listener for them to the picker. The names added here carry
   * no data, hence undefined.
   */
  declare readonly tells: View['tells'] &
    BucketPicker['tells'] &
    Record<
      'review' | 'replay' | 'retry-wrong' | 'continue' | 'detail' | 'review-due' | 'home',
      undefined
    >

  /** The topic that most of the questions were about. */
  @property({ attribute: false }) played?: Topic
  /**
   * summary(), topic() and outcome() take it apart without a check, so it must be there before
   * they run.
   */
  @property({ attribute: false }) score!: Score
  /** Whether every question of the game was answered, and right at once. */
  @property({ type: Boolean }) isPerfect = false
  /** What is worth celebrating moves once: not behind a message, nor when the learner comes back. */
  @property({ reflect: true }) moment: 'coming' | 'now' | 'past' = 'past'
  /**
   * Leaving it out removes the topic card and also the continue button in the footer, and home
   * becomes the main button unless questions are due.
   */
  @property({ attribute: false }) topicResult?: TopicResult
  /**
   * Read by footer() and standingOfDay() without a check. Both must judge due and isDone alike, or
   * the text would contradict the buttons below it.
   */
  @property({ attribute: false }) today!: Today
  /** Only set in editions with an exam score. */
  @property({ attribute: false }) exam?: ScoreData
  /** The names of the exam's parts that don't count yet. */
  @property({ attribute: false }) partsNotTaken: readonly string[] = []
  /** Whether the learner had answered some questions of the test before. */
  @property({ type: Boolean }) isRepeated = false
  /**
   * Handed to the bucket picker as its selection. The view never changes it itself, so a new
   * choice shows only once the property is set from outside.
   */
  @property() bucket: Bucket = 'all'
  /**
   * Adds the detail button to the topic card, so it has no effect without topicResult.
   */
  @property({ type: Boolean }) hasDetail = false
  /**
   * Set to false for a game that can't be played again; the review button then stands alone.
   */
  @property({ type: Boolean }) canReplay = true

  /**
   * Looked up once, when the view is created.
   */
  override heading = text('practiceResult')

  /**
   * Puts up to three parts into one grid. When the summary is the only one, the section:only-child
   * rule stretches it over all columns.
   */
  protected override content() {
    return html`<div class="columns">
      ${this.summary()} ${this.topicResult ? this.topic(this.topicResult) : nothing}
      ${this.exam ? this.examScore(this.exam) : nothing}
    </div>`
  }

  /**
   * Returns the panel and its hints without a wrapper, so each becomes a grid item of its own in
   * .columns. Both hints can appear together. The missing parts are joined with commas into a
   * single sentence.
   */
  private examScore(score: ScoreData) {
    const { listening, reading } = partScoresOf(score)
    return html`<app-score-panel
      user-id=${score.userId}
      name=${displayName()}
      .listening=${listening}
      .reading=${reading}
    ></app-score-panel>
    ${this.partsNotTaken.length ? html`<p class="hint">${text('partsNotTaken', this.partsNotTaken.join(', '))}</p>` : nothing}
    ${this.isRepeated ? html`<p class="hint">${text('firstAnswersCount')}</p>` : nothing}`
  }

  /**
   * Builds the score card. The ring gets a percentage: 7 right out of 8 give 87.5. It is hidden
   * from screen readers, as the heading below says the same in words. A perfect game adds the
   * confetti, the crown on the topic's picture and the deeper background; the picture needs
   * played, the others don't.
   */
  private summary() {
    const { total, corrects, points, experience, seconds } = this.score
    const { isPerfect, played } = this
    // The points are made into a string here because of their sign: 12 becomes +12, 0 becomes +0,
    // and a negative number gets no plus. row() leaves strings as they are, so amount() isn't
    // applied twice.
    return html`<section class=${isPerfect ? 'score perfect' : 'score'}>
      <div class="medal">
        ${isPerfect ? confetti() : nothing}
        <app-progress-ring aria-hidden="true" .value=${(corrects * 100) / (total || 1)}
          >${played ? html`<app-topic-picture .topic=${played} ?crowned=${isPerfect}></app-topic-picture>` : nothing}</app-progress-ring
        >
      </div>
      <h2>${this.outcome()}</h2>
      <dl>
        ${this.row('wrong', text('incorrectsLabel'), total - corrects)}
        ${this.row('time', text('totalTime'), text('seconds', seconds))}
        ${this.row('points', text('pointsUnit'), `${points < 0 ? '' : '+'}${amount(points)}`)}
        ${this.row('experience', text('experienceShort'), experience)}
      </dl>
      <div class="buttons">
        <app-button look="secondary" icon="list" @click=${() => tell(this, 'review')}>${text('review')}</app-button>
        ${
          this.canReplay
            ? html`<app-button look="secondary" icon="replay" @click=${() => tell(this, 'replay')}>${text('replay')}</app-button>`
            : nothing
        }
      </div>
    </section>`
  }

  /**
   * One pair of the description list. Numbers pass through amount(), strings are taken as already
   * formatted. The CSS reverses the column, so the value appears above its label while the markup
   * keeps the term first, as a dl requires.
   */
  private row(name: string, label: string, value: string | number) {
    return html`<div class=${name}><dt>${label}</dt><dd>${typeof value === 'number' ? amount(value) : value}</dd></div>`
  }

  /**
   * Builds the topic card, in which everything but the name and the bar is optional. The
   * invitation to repeat looks at the wrong answers of the whole topic, not of this game: with 10
   * in counts it appears, with 9 it doesn't, even if the game itself went perfectly. While the
   * game was about passages, a line above the picker explains that it counts texts.
   */
  private topic({ name, title, mood, percent, counts, hint }: TopicResult) {
    return html`<section class="topic">
      <h2>${name}</h2>
      ${
        title
          ? html`<p>
              ${mood ? html`<img alt="" src=${pictureAddress(`images/icon/${mood}.png`)} />` : nothing}${title}
            </p>`
          : nothing
      }
      <app-progress-bar .value=${percent} .label=${text('percent', percent)}></app-progress-bar>
      ${
        counts
          ? html`${this.score.isOfPassages ? html`<p>${text('textsByAnswers')}</p>` : nothing}<app-bucket-picker .counts=${counts} .selected=${this.bucket} ?of-passages=${this.score.isOfPassages}></app-bucket-picker>`
          : nothing
      }
      ${hint ? html`<p class="note">${hint}</p>` : nothing}
      ${
        counts && counts.wrong >= manyWrong
          ? html`<app-button look="plain" @click=${() => tell(this, 'retry-wrong')}
              ><app-markup .text=${markupText('wrongAnswersRetry', counts.wrong)}></app-markup
            ></app-button>`
          : nothing
      }
      ${this.hasDetail ? html`<app-button look="plain" @click=${() => tell(this, 'detail')}>${text('detail')}</app-button>` : nothing}
    </section>`
  }

  /** What comes next: the next game of the day if questions are due, or else more of the topic. */
  protected override footer() {
    // With 5 due and the day not done, the button for the due questions stands beside a secondary
    // continue. With 0 due, the day not done and a topic, continue is primary and home secondary.
    // In the remaining cases home is primary. A due below zero would count as neither: no button
    // for due questions, and home stays primary.
    const { due, isDone } = this.today
    // isDone wins over due, so questions left over after the day is done no longer push the
    // learner on.
    const isDue = due > 0 && !isDone
    // Compared with undefined so that the result is a real boolean. It must imply that the
    // continue button exists, or no button would be primary.
    const goesOn = !due && !isDone && this.topicResult !== undefined
    // Undefined leaves out the whole line. The footer then has a single child, which the rule for
    // low, wide screens stretches over both columns.
    const day = this.standingOfDay()
    return html`<div class="next">
      ${
        day
          ? html`<p class=${isDue ? '' : 'done'}>
              <app-icon name=${isDue ? 'calendar' : 'right'}></app-icon>${day}
            </p>`
          : nothing
      }
      <div class="buttons">
        ${
          this.topicResult
            ? html`<app-button look=${goesOn ? 'primary' : 'secondary'} @click=${() => tell(this, 'continue')}>${text('continueButton')}</app-button>`
            : nothing
        }
        ${
          isDue
            ? html`<app-button @click=${() => tell(this, 'review-due')}>${text('startNow')}</app-button>`
            : html`<app-button look=${goesOn ? 'secondary' : 'primary'} @click=${() => tell(this, 'home')}>${text('home')}</app-button>`
        }
      </div>
    </div>`
  }

  /**
   * Sets the tone before rendering, so the new topic and its colours arrive in the same update. If
   * played is cleared, nothing is called and the earlier tone stays.
   */
  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('played') && this.played) useTone(this, this.played)
  }

  /** A message in front of the result comes first. */
  protected override announcement() {
    // Announces both for 'now' and for 'past'; only 'coming' holds the words back. Until the state
    // is 'ready' the score may not be there yet, so outcome() must not run earlier.
    return this.state === 'ready' && this.moment !== 'coming' ? this.outcome() : nothing
  }

  /**
   * The right answers go first and the total second, as in 7 of 8. Questions about passages get a
   * wording of their own, because the topic's boxes count passages and the numbers would otherwise
   * seem to clash.
   */
  private outcome() {
    const { corrects, isOfPassages, total } = this.score
    return text(isOfPassages ? 'questionsRightOf' : 'rightOf', corrects, total)
  }

  /**
   * Leaves out how many questions were practised today. That is more than the result says if the game had
   * pairs: the day counts each card, the result each question.
   */
  private standingOfDay() {
    // The order of the checks matters: a finished day is reported as finished even with 3 still
    // due, in line with isDue in footer().
    const { due, isDone, reviewed } = this.today
    if (isDone) return text('todayDone')
    if (due > 0) return text('questionsDueToday', due)
    // Praises only a day on which something was reviewed. With nothing reviewed and nothing due
    // there is no line at all.
    return reviewed > 0 && due === 0 ? text('reviewsDone') : undefined
  }

  /**
   * The view's own rules come last, so they win over the shared styles at equal specificity. The
   * medal's animation fills in both directions: paused while moment is 'coming', it rests on its
   * first frame and the medal is invisible until 'now' lets it run. 'past' drops the animation and
   * shows the medal at once, as does a wish for reduced motion. In the footer, order: 1 moves a
   * button marked as primary behind its neighbour, wherever the template has it.
   */
  static override styles = [
    View.styles,
    cardScreen,
    confettiLook,
    css`
      .columns {
        display: grid;
        grid-template-columns: repeat(var(--card-columns), minmax(0, 1fr));
        align-items: start;
        gap: var(--space-4);
      }
      section:only-child {
        grid-column: 1 / -1;
      }
      section {
        display: grid;
        gap: var(--space-3);
        padding: var(--space-4);
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      h2,
      p {
        margin: 0;
      }
      h2 {
        font-size: var(--text-l);
        line-height: var(--line-tight);
        overflow-wrap: anywhere;
      }
      .score {
        justify-items: center;
        padding-top: var(--space-5);
        background: var(--subject-soft);
        box-shadow: none;
      }
      .score h2 {
        font-size: var(--text-2xl);
        text-align: center;
        text-wrap: balance;
      }
      .perfect {
        overflow: hidden;
        background: linear-gradient(var(--subject-deep), var(--subject-soft) 70%);
      }
      .medal {
        position: relative;
        display: grid;
        animation: pop 700ms cubic-bezier(0.3, 1.6, 0.6, 1) both;
      }
      @keyframes pop {
        from {
          opacity: 0;
          transform: scale(0.5);
        }
      }
      app-progress-ring {
        --progress-color: var(--subject);
        position: relative;
        border-radius: 50%;
        background: var(--color-surface);
        font-size: 32px;
      }
      .perfect .medal {
        margin-block: var(--space-4) var(--space-2);
      }
      app-topic-picture {
        font-size: 68px;
      }
      :host([moment='coming']) :is(.medal, i) {
        animation-play-state: paused;
      }
      :host([moment='past']) :is(.medal, i) {
        animation: none;
      }
      @media (prefers-reduced-motion: reduce) {
        .medal,
        i {
          animation: none;
        }
      }
      dl {
        display: flex;
        flex-wrap: wrap;
        justify-content: center;
        gap: var(--space-2) var(--space-4);
        margin: 0;
        text-align: center;
      }
      dl div {
        display: flex;
        flex-direction: column-reverse;
      }
      dt {
        font-size: var(--text-s);
      }
      dd {
        margin: 0;
        font-weight: var(--weight-bold);
        font-variant-numeric: tabular-nums;
      }
      .hint {
        color: var(--color-text-soft);
        text-align: center;
        text-wrap: balance;
      }
      .topic {
        --progress-color: var(--subject);
      }
      .topic .note {
        font-size: var(--text-s);
      }
      .topic p {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        color: var(--color-text-soft);
      }
      img {
        width: 32px;
        height: 32px;
      }
      .buttons {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-3);
        width: 100%;
      }
      .buttons app-button {
        flex: 1 0 auto;
      }
      .next .buttons app-button {
        flex-basis: 8rem;
      }
      .next [look='primary'] {
        order: 1;
      }
      .next {
        display: grid;
        gap: var(--space-2);
        max-width: 640px;
        margin: 0 auto;
      }
      .next p {
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        font-weight: var(--weight-medium);
        line-height: var(--line-tight);
      }
      .done {
        color: var(--color-right-text);
      }
      /* On tablets, the summary takes the height that the topic leaves. */
      @media (min-width: 44rem) and (max-width: 61.99rem) and (min-height: 40rem) {
        .columns {
          grid-template: minmax(min-content, 1fr) / minmax(0, 1fr);
          align-items: stretch;
          gap: var(--space-5);
          min-height: 100%;
        }
        .score {
          align-content: center;
          gap: var(--space-5);
          padding: var(--space-6);
        }
        app-progress-ring {
          font-size: 4.5rem;
        }
        app-topic-picture {
          font-size: 9.75rem;
        }
        .score h2 {
          font-size: 3rem;
        }
        dl {
          gap: var(--space-2) var(--space-7);
        }
        dt {
          font-size: var(--text-m);
        }
        dd {
          font-size: var(--text-xl);
        }
        .score .buttons {
          max-width: 35rem;
        }
        .score .buttons app-button {
          flex-basis: 0;
        }
        .topic {
          padding: var(--space-5);
        }
        .topic h2 {
          font-size: var(--text-xl);
        }
        app-bucket-picker {
          --bucket-height: 6rem;
          --least-share: 14%;
        }
        .next {
          grid-template-columns: 1fr auto;
          align-items: center;
          max-width: none;
        }
        .next p {
          justify-content: start;
        }
        .next .buttons {
          grid-column: 2;
          width: 31rem;
        }
      }
      /* Two cards as high as the screen, and what comes next beside how the day went. */
      @container (min-width: 62rem) {
        .columns {
          align-items: stretch;
          gap: var(--column-gap);
          min-height: 100%;
        }
        section {
          align-content: center;
          padding: var(--space-6);
        }
        .topic {
          align-content: start;
          gap: var(--space-4);
        }
        .topic h2 {
          font-size: var(--text-xl);
        }
        app-progress-ring {
          font-size: 56px;
        }
        app-topic-picture {
          font-size: 120px;
        }
        .score h2 {
          font-size: var(--text-3xl);
        }
        app-bucket-picker {
          --bucket-height: 7.5rem;
        }
        .next {
          grid-template-columns: 1fr auto;
          align-items: center;
          max-width: var(--page-width);
        }
        .next p {
          justify-content: start;
        }
        .next .buttons {
          grid-column: 2;
          width: 34rem;
        }
      }
      /* A phone on its side has little height for the result itself. */
      @media (min-width: 36rem) and (max-height: 30rem) {
        .next {
          grid-template-columns: 1fr 2fr;
          align-items: center;
        }
        .next > :only-child {
          grid-column: 1 / -1;
        }
      }
    `,
  ]
}
