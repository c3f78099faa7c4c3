/*
 * Adapts the general topic item to the lessons of a course by overriding what stands at its start
 * and its end. Both overrides look at `progress`, so they switch together.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Topic } from '../../../shared/records'
import { text } from '../../../shared/texts'
import '../../widgets/signs/icons'
import { TopicItem } from '../../widgets/topics/topic-item'

/** A lesson of a course. Instead of a picture, it has its number, or a tick once it was read. */
@customElement('app-lesson-item')
export class LessonItem extends TopicItem {
  /**
   * Counted from 1 and set by the parent, since a topic does not know its place in the list.
   */
  @property({ type: Number }) number = 1

  /**
   * Any progress other than 0 counts as read. The tick needs the role and label, as an icon has no
   * text for screen readers.
   */
  protected override sign({ progress }: Topic) {
    return progress
      ? html`<b class="read" role="img" aria-label=${text('completeState')}><app-icon name="check"></app-icon></b>`
      : html`<b>${this.number}</b>`
  }

  /**
   * The tick already says that the lesson is done, so the end stays empty; otherwise the base
   * class decides.
   */
  protected override end(topic: Topic, hasProgress: boolean) {
    return topic.progress ? nothing : super.end(topic, hasProgress)
  }

  static override styles = [
    ...TopicItem.styles,
    css`
      b {
        display: grid;
        grid-row: 1 / span 2;
        place-items: center;
        width: 56px;
        height: 56px;
        border-radius: 50%;
        background: var(--subject-soft);
        font-size: min(var(--text-xl), 28px);
        line-height: 1;
      }
      .read {
        background: var(--subject);
        color: #fff;
      }
      b app-icon {
        width: 24px;
        height: 24px;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-lesson-item': LessonItem
  }
}
