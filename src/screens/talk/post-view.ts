/*
 * Shows a post above its comments by slotting it into `app-talk`, which lists the comments and
 * takes new ones.
 */
import { html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Talk, TalkEntry } from '../../data/people/talk'
import { edgeToEdge, View } from '../../frame/view'
import './comment'
import './talk'

/** A post with its comments. */
@customElement('app-post')
export class PostView extends View {
  @property({ attribute: false }) post!: TalkEntry
  @property({ attribute: false }) talk!: Talk
  /**
   * Stays 0 until the watcher in `PostActivity` reports a count; each report renders the post
   * again.
   */
  @property({ type: Number }) comments = 0

  protected override content() {
    return html`<app-talk look="replies" .talk=${this.talk}>
      <app-comment class="about" still .entry=${this.post} .comments=${this.comments}></app-comment>
    </app-talk>`
  }

  static override styles = [View.styles, edgeToEdge]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-post': PostView
  }
}
