import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { View } from '../../frame/view'
import '../../games/bucket-picker'
import type { BucketPicker } from '../../games/bucket-picker'
import type { Bucket, BucketCounts } from '../../games/engine/buckets'
import { text } from '../../texts'
import { pictureAddress } from '../../texts/pictures'
import '../../widgets/button'
import '../../widgets/progress-ring'
import { tell } from '../../widgets/tell'

export interface Score {
  total: number
  corrects: number
  points: number
  experience: number
  seconds: number
}

/** How the learner stands in the one topic that was played. */
export interface Standing {
  title: string
  mood?: 'funny' | 'worry'
  percent: number
  counts?: BucketCounts
}

/** What a practice brought, and with which pile to go on. */
@customElement('app-result')
export class ResultView extends View {
  declare readonly tells: View['tells'] &
    BucketPicker['tells'] &
    Record<'review' | 'replay' | 'continue' | 'detail', undefined>

  @property({ attribute: false }) score!: Score
  @property({ attribute: false }) standing?: Standing
  @property() bucket: Bucket = 'all'
  @property({ type: Boolean }) hasDetail = false

  override heading = text('practiceResult')

  protected override content() {
    return html`${this.standing && this.topic(this.standing)} ${this.summary()}
      ${this.standing?.counts && this.boxes(this.standing.counts)}`
  }

  private topic({ title, mood, percent }: Standing) {
    return html`<section class="topic">
      <app-progress-ring .value=${percent}></app-progress-ring>
      <h2>
        ${mood ? html`<img alt="" src=${pictureAddress(`images/icon/${mood}.png`)} />` : nothing}${title}
      </h2>
    </section>`
  }

  private summary() {
    const { total, corrects, points, experience, seconds } = this.score
    return html`<section class="score">
      <div class="points">
        <strong>${points < 0 ? '' : '+'}${points}</strong>
        <span>${text('pointsUnit')}</span>
        <small>${text('experienceAmount', experience)}</small>
      </div>
      <dl>
        ${this.row('total', text('total'), total)}
        ${this.row('right', text('correctsLabel'), corrects)}
        ${this.row('wrong', text('incorrectsLabel'), total - corrects)}
        ${this.row('time', text('totalTime'), `${seconds}s`)}
      </dl>
      <div class="again">
        <app-button look="secondary" icon="list" @click=${() => tell(this, 'review')}>${text('review')}</app-button>
        <app-button look=${this.standing ? 'secondary' : 'primary'} icon="replay" @click=${() => tell(this, 'replay')}>${text('replay')}</app-button>
      </div>
    </section>`
  }

  private row(name: string, label: string, value: string | number) {
    return html`<div class=${name}><dt>${label}</dt><dd>${value}</dd></div>`
  }

  private boxes(counts: BucketCounts) {
    return html`<section>
      <app-bucket-picker .counts=${counts} .selected=${this.bucket}></app-bucket-picker>
    </section>`
  }

  protected override footer() {
    if (!this.standing) return nothing
    return html`<div class="ways">
      ${this.hasDetail ? html`<app-button look="plain" @click=${() => tell(this, 'detail')}>${text('detail')}</app-button>` : nothing}
      <app-button icon="play" @click=${() => tell(this, 'continue')}>${text('continueButton')}</app-button>
    </div>`
  }

  static override styles = [
    View.styles,
    css`
      main > * {
        margin-block: 0 var(--space-4);
      }
      .topic {
        display: grid;
        justify-items: center;
        gap: var(--space-3);
        padding: var(--space-4) 0 var(--space-2);
        text-align: center;
      }
      app-progress-ring {
        font-size: 2rem;
      }
      h2 {
        display: grid;
        justify-items: center;
        gap: var(--space-2);
        margin: 0;
        font-size: var(--text-l);
        line-height: var(--line-tight);
        text-wrap: balance;
        overflow-wrap: anywhere;
      }
      img {
        width: 40px;
        height: 40px;
      }
      .score {
        display: grid;
        grid-template-columns: repeat(2, minmax(0, 1fr));
        align-items: center;
        gap: var(--space-3);
        padding: var(--space-4);
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      .points {
        display: grid;
        justify-items: center;
        line-height: var(--line-tight);
      }
      .points strong {
        color: var(--color-action);
        font-size: var(--text-3xl);
        font-variant-numeric: tabular-nums;
      }
      small,
      dt {
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      dl {
        display: grid;
        gap: var(--space-1);
        margin: 0;
      }
      dl div {
        display: flex;
        justify-content: space-between;
        gap: var(--space-2);
      }
      dd {
        margin: 0;
        font-weight: var(--weight-bold);
        font-variant-numeric: tabular-nums;
      }
      .right dd {
        color: var(--color-right-text);
      }
      .wrong dd {
        color: var(--color-wrong-text);
      }
      .again {
        display: flex;
        flex-wrap: wrap;
        grid-column: 1 / -1;
        gap: var(--space-3);
      }
      .again app-button {
        flex: 1 0 auto;
      }
      .ways {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-3);
        max-width: var(--page-width);
        margin: 0 auto;
      }
      .ways app-button:last-child {
        flex: 1 0 auto;
      }
    `,
  ]
}
