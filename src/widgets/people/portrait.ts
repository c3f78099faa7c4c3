/*
 * Wraps the avatar and adds the online dot from two subscriptions, one to the friends and one to
 * the person's presence. Both get the signal of `life`, so `watch` can end them together and start
 * anew when the id or the friends change or the element returns to the page.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { friends, isFriend } from '../../data/people/friends'
import { pictureOf } from '../../data/people/people'
import { watchPresence } from '../../data/people/presence'
import './avatar'

/** A person's picture, with a green dot for friends who are online. `font-size` sets the size. */
@customElement('app-portrait')
export class Portrait extends LitElement {
  @property({ attribute: 'user-id' }) userId = ''
  @property() name = ''

  @state() private isOnline = false

  private life = new AbortController()

  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('userId')) this.watch()
  }

  override connectedCallback() {
    super.connectedCallback()
    // The first connection is left to `willUpdate`, where the id counts as changed. When the
    // element is moved, the id stays the same, so only this line subscribes again.
    if (this.hasUpdated) this.watch()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.life.abort()
  }

  private watch() {
    this.life.abort()
    // An aborted signal stays aborted, so each round needs a new controller.
    this.life = new AbortController()
    this.isOnline = false
    // This comes before the check for friends, so that a person who becomes a friend later gets
    // the dot too.
    friends().onChange(() => this.watch(), this.life.signal)
    if (!isFriend(this.userId)) return
    const show = (presence?: { isOnline: boolean }) => {
      this.isOnline = presence?.isOnline ?? false
    }
    watchPresence(this.userId, show, this.life.signal)
  }

  protected override render() {
    return html`<app-avatar
        user-id=${this.userId}
        .picture=${pictureOf(this.userId)}
        .name=${this.name}
      ></app-avatar>
      ${this.isOnline ? html`<span role="img" aria-label=${text('online')}></span>` : nothing}`
  }

  static override styles = css`
    :host {
      position: relative;
      display: inline-grid;
      flex: none;
    }
    span {
      position: absolute;
      right: 6%;
      bottom: 6%;
      translate: 25% 25%;
      box-sizing: content-box;
      width: 10px;
      height: 10px;
      border: 2px solid var(--color-surface);
      border-radius: 50%;
      background: var(--color-right);
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-portrait': Portrait
  }
}
