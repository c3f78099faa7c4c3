import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { displayName } from '../../core/session'
import { partsOf } from '../../data/study/standing'
import { View } from '../../frame/view'
import type { ScoreData } from '../../model/records'
import '../../games/asking/bucket-picker'
import type { BucketPicker } from '../../games/asking/bucket-picker'
import type { Today } from '../../games/asking/today'
import type { Bucket, BucketCounts } from '../../model/learning/buckets'
import { markupText, text } from '../../texts'
import { pictureAddress } from '../../texts/pictures'
import '../../widgets/controls/button'
import '../../widgets/media/markup'
import '../../widgets/signs/icons'
import '../../widgets/signs/progress-bar'
import '../../widgets/signs/progress-ring'
import '../../widgets/people/score-panel'
import { tell } from '../../widgets/tell'

export interface Score {
  total: number
  corrects: number
  points: number
  experience: number
  seconds: number
}

/** The learner's progress in the played topic. */
export interface Standing {
  name: string
  /** The name of the level. */
  title: string
  mood?: 'funny' | 'worry'
  percent: number
  counts?: BucketCounts
}

/** From this many wrong answers in the topic on, the learner is invited to repeat them. */
const manyWrong = 10

/** The result of a game, the progress in the topic, and the next steps. */
@customElement('app-result')
export class ResultView extends View {
  declare readonly tells: View['tells'] &
    BucketPicker['tells'] &
    Record<
      'review' | 'replay' | 'retry-wrong' | 'continue' | 'detail' | 'review-due' | 'home',
      undefined
    >

  @property({ attribute: false }) score!: Score
  @property({ attribute: false }) standing?: Standing
  @property({ attribute: false }) today!: Today
  /** Only set in editions with an exam score. */
  @property({ attribute: false }) exam?: ScoreData
  /** Whether the learner had answered some questions of the test before. */
  @property({ type: Boolean }) isRepeated = false
  @property() bucket: Bucket = 'all'
  @property({ type: Boolean }) hasDetail = false

  override heading = text('practiceResult')

  protected override content() {
    return html`${this.summary()} ${this.standing ? this.topic(this.standing) : nothing}
      ${this.exam ? this.examScore(this.exam) : nothing}`
  }

  private examScore(score: ScoreData) {
    const { listening, reading } = partsOf(score)
    return html`<app-score-panel
      name=${displayName()}
      .listening=${listening}
      .reading=${reading}
    ></app-score-panel>
    ${this.isRepeated ? html`<p class="hint">${text('firstAnswersCount')}</p>` : nothing}`
  }

  private summary() {
    const { total, corrects, points, experience, seconds } = this.score
    return html`<section class="score">
      <app-progress-ring .value=${(corrects * 100) / (total || 1)}></app-progress-ring>
      <h2>${text('rightOf', corrects, total)}</h2>
      <dl>
        ${this.row('wrong', text('incorrectsLabel'), total - corrects)}
        ${this.row('time', text('totalTime'), `${seconds}s`)}
        ${points > 0 ? this.row('points', text('pointsUnit'), `+${points}`) : nothing}
        ${this.row('experience', text('experienceShort'), experience)}
      </dl>
      <div class="buttons">
        <app-button look="secondary" icon="list" @click=${() => tell(this, 'review')}>${text('review')}</app-button>
        <app-button look="plain" icon="replay" @click=${() => tell(this, 'replay')}>${text('replay')}</app-button>
      </div>
    </section>`
  }

  private row(name: string, label: string, value: string | number) {
    return html`<div class=${name}><dt>${label}</dt><dd>${value}</dd></div>`
  }

  private topic({ name, title, mood, percent, counts }: Standing) {
    return html`<section class="topic">
      <h2>${name}</h2>
      <p>
        ${mood ? html`<img alt="" src=${pictureAddress(`images/icon/${mood}.png`)} />` : nothing}${title}
      </p>
      <app-progress-bar .value=${percent} .label=${`${percent}%`}></app-progress-bar>
      ${
        counts
          ? html`<app-bucket-picker .counts=${counts} .selected=${this.bucket}></app-bucket-picker>`
          : nothing
      }
      ${counts && percent < 100 ? html`<p class="note">${text('levelCompletionNote')}</p>` : nothing}
      ${
        counts && counts.wrong >= manyWrong
          ? html`<app-button look="plain" @click=${() => tell(this, 'retry-wrong')}
              ><app-markup .text=${markupText('wrongAnswersRetry', counts.wrong)}></app-markup
            ></app-button>`
          : nothing
      }
      <div class="buttons">
        <app-button look="secondary" icon="play" @click=${() => tell(this, 'continue')}>${text('continueButton')}</app-button>
        ${this.hasDetail ? html`<app-button look="plain" @click=${() => tell(this, 'detail')}>${text('detail')}</app-button>` : nothing}
      </div>
    </section>`
  }

  /** The button that is always available. */
  protected override footer() {
    const { due } = this.today
    return html`<div class="next">
      <p class=${due > 0 ? '' : 'done'}>
        <app-icon name=${due > 0 ? 'calendar' : 'right'}></app-icon>${this.standingOfDay()}
      </p>
      ${
        due > 0
          ? html`<app-button icon="play" @click=${() => tell(this, 'review-due')}>${text('startNow')}</app-button>`
          : html`<app-button @click=${() => tell(this, 'home')}>${text('home')}</app-button>`
      }
    </div>`
  }

  private standingOfDay() {
    const { due, isDone, practised, reviewed } = this.today
    if (due > 0) return text('questionsDueToday', due)
    if (isDone) return text('todayDone')
    return reviewed > 0 ? text('reviewsDone') : text('practicedToday', practised)
  }

  static override styles = [
    View.styles,
    css`
      main > * {
        margin-block: 0 var(--space-4);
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
      }
      .score h2 {
        font-size: var(--text-2xl);
        text-align: center;
        text-wrap: balance;
      }
      app-progress-ring {
        font-size: 1.5rem;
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
        color: var(--color-text-soft);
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
      .next {
        display: grid;
        gap: var(--space-2);
        max-width: var(--page-width);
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
    `,
  ]
}
