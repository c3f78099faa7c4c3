/*
 * Shows a line of small facts about a topic, chosen by its state. The checks run in a fixed order
 * and the first that holds ends the render: waiting for approval, then rejected, then rated. Only
 * a topic that passes all three gets the list of what it contains, built as a table of counts,
 * icons and labels from which the empty rows are dropped.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import {
  countDriveLinks,
  countVideoLinks,
  isLesson,
  isRated,
  isRejected,
  isWaiting,
} from '../../../shared/learning/topics'
import type { ItemInfo, Topic } from '../../../shared/records'
import { amount, decimal, text } from '../../../shared/texts'
import '../controls/stars'
import '../signs/icons'
import type { IconName } from '../signs/icons'

/** What a lesson or task contains, or how other learners rate it. */
@customElement('app-topic-facts')
export class TopicFacts extends LitElement {
  @property({ attribute: false }) topic!: Topic
  /**
   * Used only for topics that can be rated, and may be absent.
   */
  @property({ attribute: false }) rating?: ItemInfo

  protected override render() {
    const { topic } = this
    if (isWaiting(topic)) {
      return html`<span><app-icon name="clock"></app-icon>${text('awaitingApproval')}</span>`
    }
    if (isRejected(topic)) {
      return html`<span><app-icon name="close"></app-icon>${text('notAccepted')}</span>`
    }
    if (isRated(topic)) {
      // Covers both a missing rating and one with undefined fields; either way zeros are shown.
      const { rating = 0, ratingNum = 0 } = this.rating ?? {}
      return html`<span>${decimal(rating)}</span>
        <app-stars .value=${rating}></app-stars>
        <span>(${amount(ratingNum)})</span>`
    }
    // The ids are counted when there are no child topics in the record: 0 topics and 5 ids give 5.
    const inside = topic.childTopics.length || topic.childIds.length
    const documents = topic.documentIds.length + countDriveLinks(topic)
    // The number in front serves only to filter, as the label already contains its own count. The
    // live video has no amount, so 1 or 0 stands for whether there is one.
    const facts: [number, IconName, string][] = [
      isLesson(topic)
        ? [inside, 'play', text('toPractise', inside)]
        : [inside, 'lesson', text('lessonCount', inside)],
      [countVideoLinks(topic), 'video', text('videoCount', countVideoLinks(topic))],
      [documents, 'document', text('documentCount', documents)],
      [topic.videoScenario ? 1 : 0, 'live', text('liveVideo')],
    ]
    // A topic with nothing inside gives an empty array, and so no facts.
    return facts
      .filter(([count]) => count > 0)
      .map(([, icon, label]) => html`<span><app-icon name=${icon}></app-icon>${label}</span>`)
  }

  static override styles = css`
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-1) var(--space-3);
      padding-top: var(--space-2);
      color: var(--color-text-soft);
      font-size: var(--text-s);
    }
    span {
      display: inline-flex;
      align-items: center;
      gap: var(--space-1);
    }
    app-icon {
      width: 1.3em;
      height: 1.3em;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-topic-facts': TopicFacts
  }
}
