/*
 * Shows the learner's summary as one or two pages: a ring of right and wrong answers with lists of
 * questions, and rows for the skills if these are set. The owner supplies `summary` and `skills`;
 * nothing is loaded or changed here. content() builds the pages from them, answers() and
 * skillList() fill these, and row() and note() draw the parts that repeat. A tap on a row of
 * questions goes out through tell(), either as `practise` with the row's cards or as `ignored`.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { CardUserStatistic } from '../../../shared/records'
import { Skill } from '../../../shared/records/codes'
import { labelled, text } from '../../../shared/texts'
import { PagedView } from '../../frame/paged-view'
import { list } from '../../widgets/layout/list'
import type { IconName } from '../../widgets/signs/icons'
import '../../widgets/layout/list-item'
import './pie'
import { tell } from '../../widgets/tell'
import { type CardRef, percentOf, type Summary } from './summary'

/**
 * skillList() draws a row for each entry, so a skill added here appears even if the learner has no
 * statistic for it. `as const` keeps labels and icons as literal types instead of plain strings.
 */
const skills = {
  [Skill.writing]: { label: 'writingSkill', icon: 'note' },
  [Skill.speaking]: { label: 'speakingSkill', icon: 'record' },
  [Skill.listening]: { label: 'listeningSkill', icon: 'sound' },
  [Skill.reading]: { label: 'readingSkill', icon: 'book' },
} as const

/** A summary of the learner's answers. Each list of questions can be practised. */
@customElement('app-statistics')
export class StatisticsView extends PagedView {
  /**
   * `practise` carries the cards of the tapped row, so the listener needn't look them up in the
   * summary. `ignored` carries nothing. With `declare` this exists for the types alone, and no
   * field is created.
   */
  declare readonly tells: PagedView['tells'] & { practise: readonly CardRef[]; ignored: undefined }

  /**
   * Must be set before content() runs, since answers() reads its fields at once.
   */
  @property({ attribute: false }) summary?: Summary
  /** Only set in editions with listening questions. */
  @property({ attribute: false }) skills?: readonly CardUserStatistic[]

  override heading = text('statistics')

  protected override content() {
    // This `skills` hides the constant of the same name within the method, while skillList() uses
    // the constant.
    const { skills } = this
    // An empty array still adds the second page, with zeros for each skill; the page is left out
    // if `skills` is unset.
    return this.pages([
      { label: text('content'), content: this.answers(this.summary!) },
      ...(skills ? [{ label: text('skills'), content: this.skillList(skills) }] : []),
    ])
  }

  /**
   * The row for bookmarks stays when there are none, but the one for ignored questions is left out
   * if the list is empty.
   */
  private answers(summary: Summary) {
    const { answers, corrects, incorrects, all, right, wrong, bookmarks, ignored } = summary
    // The whole is the sum of both parts rather than `answers`, so that the two segments share one
    // ring. With 1 right and 2 wrong answers this gives 33, rounded down.
    const percent = percentOf(corrects, corrects + incorrects)
    // What is left of 100, because rounding both shares down would leave a gap: 33 and 66 make 99,
    // but 33 and 67 fill the ring. Without answers `percent` is 0, and the check keeps the wrong
    // share from becoming 100.
    const rest = corrects + incorrects > 0 ? 100 - percent : 0
    const label = (name: string, share: number, times: number) =>
      labelled(name, `${text('percent', share)} (${text('timesCount', times)})`)
    return html`<h2 class="said">${text('resultLabel')}</h2>
      <app-pie
        class="card"
        .segments=${[
          {
            size: percent,
            color: 'var(--color-right)',
            icon: 'right',
            label: label(text('correctsLabel'), percent, corrects),
          },
          {
            size: rest,
            color: 'var(--color-wrong)',
            icon: 'wrong',
            label: label(text('incorrectsLabel'), rest, incorrects),
          },
        ]}
        ><strong>${text('percent', percent)}</strong></app-pie
      >
      <h2 class="said">${text('practice')}</h2>
      <div class="list" role="list">
        ${this.row('list', text('totalAnswers'), text('totalAnswersHint'), all, answers)}
        ${this.row('right', text('correctAnswers'), text('correctAnswersHint'), right, corrects)}
        ${this.row('wrong', text('incorrectAnswers'), text('incorrectAnswersHint'), wrong, incorrects)}
      </div>
      ${this.note()}
      <div class="list" role="list">
        ${this.row('bookmark', text('bookmarksStatLabel'), text('bookmarkedDuringPracticeHint'), bookmarks)}
        ${
          ignored.length
            ? html`<app-list-item
                more
                icon="hide"
                heading=${text('ignoredQuestions')}
                text=${text('questionCount', ignored.length)}
                @click=${() => tell(this, 'ignored')}
              ></app-list-item>`
            : nothing
        }
      </div>`
  }

  /**
   * `cards` are the questions to practise, while `times` counts answers, so a question answered
   * twice counts once in the first and twice in the second. With 3 cards and 8 answers the text
   * shows both numbers, divided by a slash. Bookmarks pass no `times` and show the 3 alone.
   */
  private row(icon: IconName, heading: string, hint: string, cards: readonly CardRef[], times = 0) {
    const count = text('questionCount', cards.length)
    return html`<app-list-item
      class="of-${icon}"
      more
      icon=${icon}
      heading=${heading}
      text=${times > 0 ? `${count} / ${text('timesCount', times)}` : count}
      @click=${() => tell(this, 'practise', cards)}
      ><small>${hint}</small></app-list-item
    >`
  }

  /**
   * Finds each skill's statistic by its `topicId`, compared as a string because Object.entries()
   * gives string keys. If there is none, the defaults apply, and percentOf(0, 0) makes the share
   * 0.
   */
  private skillList(statistics: readonly CardUserStatistic[]) {
    return html`<div class="list" role="list">
      ${Object.entries(skills).map(([id, { icon, label }]) => {
        const {
          answerNum = 0,
          correctNum = 0,
          incorrectNum = 0,
        } = statistics.find(({ topicId }) => topicId === id) ?? {}
        return html`<app-list-item
          still
          icon=${icon}
          heading=${labelled(text(label), text('percent', percentOf(correctNum, answerNum)))}
          text=${labelled(text('totalAnswers'), answerNum)}
        >
          <small class="marks">
            <span><app-icon class="right" name="right"></app-icon>${labelled(text('correctAnswers'), correctNum)}</span>
            <span><app-icon class="wrong" name="wrong"></app-icon>${labelled(text('incorrectAnswers'), incorrectNum)}</span>
          </small>
        </app-list-item>`
      })}
    </div>
    ${this.note()}`
  }

  /** Home and the calendar count each question of a passage. */
  private note() {
    return this.summary?.hasPassages ? html`<p>${text('textCountsOnce')}</p>` : nothing
  }

  /**
   * The rules here come last, so they win over the inherited ones of equal weight. On wide pages
   * the pie spans the two lists beside it, or three rows once note() adds its `p`; another `p` or
   * list in that column would need a new span. row() builds the `of-` classes from the icon's
   * name.
   */
  static override styles = [
    PagedView.styles,
    list,
    css`
      .card {
        padding: var(--space-5) var(--space-4);
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      /* The ring on the left, and the lists on the right. */
      @container (min-width: 62rem) {
        :host {
          --page-width: 68rem;
        }
        .column:has(app-pie) {
          grid-template-columns: 24rem minmax(0, 1fr);
          gap: var(--space-4) var(--column-gap);
        }
        app-pie {
          --pie-size: 15rem;
          grid-row: span 2;
          flex-direction: column;
        }
        .column:has(p) app-pie {
          grid-row: span 3;
        }
        .column:has(app-pie) :is(.list, p) {
          --item-height: 6.5rem;
          grid-column: 2;
          align-self: start;
        }
      }
      p {
        margin: 0;
        padding-inline: var(--space-4);
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      strong {
        font-size: var(--text-2xl);
        font-variant-numeric: tabular-nums;
      }
      small {
        color: var(--color-text-soft);
        font-size: var(--text-s);
        line-height: 1.4;
      }
      .marks,
      .marks span {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-1) var(--space-3);
      }
      .marks span {
        align-items: center;
        gap: var(--space-1);
      }
      .marks app-icon {
        width: 18px;
        height: 18px;
      }
      .right,
      .of-right {
        color: var(--color-right-text);
      }
      .wrong,
      .of-wrong {
        color: var(--color-wrong-text);
      }
    `,
  ]
}

/**
 * Gives createElement() and querySelector() the right type for this tag, which must match the name
 * in the decorator.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-statistics': StatisticsView
  }
}
