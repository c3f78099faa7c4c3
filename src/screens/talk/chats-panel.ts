/*
 * A dialog with two tabs, one for friends and one for conversations, and the function that opens
 * it. openChats() checks for an account and shows a new panel, show() starts the updates, and
 * content() draws the list of the chosen tab. A tap on a friend or a conversation hands over to
 * openChat() or showChat(), while the button for adding friends closes the panel and goes to
 * another place.
 */
import { html } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import type { Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { ensureAccount } from '../../core/panels'
import { currentPlace, goTo } from '../../core/places'
import { type Chat, chats, followChats, othersIn, titleOf } from '../../data/people/chats'
import { friends } from '../../data/people/friends'
import { imageOf } from '../../data/people/talk'
import { ago } from '../../widgets/ago'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/icon-button'
import '../../widgets/layout/list-item'
import '../../widgets/layout/listing'
import '../../widgets/people/person'
import '../../widgets/people/portrait'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import { noFriends } from '../people/no-friends'
import { openChat, showChat } from './open'
import '../../widgets/layout/message'

type Tab = 'friends' | 'chats'

/** The learner's conversations with the latest message of each. */
@customElement('app-chats-panel')
export class ChatsPanel extends Dialog {
  override heading = text('chat')
  /**
   * Each opening creates a new panel, so it starts with the friends again.
   */
  @state() private tab: Tab = 'friends'

  protected override look = 'page' as const

  /**
   * Returns what the inherited method returned, so callers can treat this like any other dialog.
   * The friends catch up without being awaited, and opening doesn't wait for them.
   */
  override show() {
    const closed = super.show()
    followChats(this.signal)
    void friends().catchUp()
    return closed
  }

  protected override actions() {
    return html`<app-icon-button
      icon="addFriend"
      label=${text('addFriends').trim()}
      @click=${this.addFriends}
    ></app-icon-button>`
  }

  protected override content() {
    return html`<app-segments
        style="margin-bottom: var(--space-4)"
        label=${this.heading}
        .options=${[['friends', text('friends')], ['chats', text('conversations')]]}
        .value=${this.tab}
        @change=${(event: Event) => {
          this.tab = (event.target as Segments<Tab>).value!
        }}
      ></app-segments>
      ${this.tab === 'friends' ? this.people() : this.conversations()}`
  }

  /**
   * One listener on the listing serves all rows, as the event carries the profile in `detail`. The
   * arrow function for noFriends() keeps `this` bound to the panel.
   */
  private people() {
    return html`<app-listing
      card
      .listing=${friends()}
      .row=${(person: Profile) => html`<app-person .person=${person}></app-person>`}
      @person=${({ detail: person }: CustomEvent<Profile>) => openChat(person)}
    >
      ${noFriends(() => this.addFriends())}
    </app-listing>`
  }

  private conversations() {
    return html`<app-listing card .listing=${chats()} .row=${chatRow}>
      <app-empty icon="chat" text=${text('noChatsYet')}></app-empty>
    </app-listing>`
  }

  private addFriends() {
    // The panel closes before the move. currentPlace() is read before goTo() runs, so `previous`
    // holds the place to return to.
    this.hide()
    goTo({ name: 'addFriends', fromChats: true, previous: currentPlace() })
  }
}

/** Opens the conversations. Guests are asked to sign in first. */
export async function openChats() {
  // Without an account nothing opens. The promise ends once the panel is being shown, not when it
  // closes.
  if (!(await ensureAccount())) return
  void new ChatsPanel().show()
}

/**
 * A picture has no text to show, so a word stands in for it. A chat without a latest message
 * leaves the line empty. The portrait is that of the first other member, or has an empty id if
 * there is none.
 */
function chatRow(chat: Chat) {
  const name = titleOf(chat)
  return html`<app-list-item
    style="--text-lines: 2"
    heading=${name}
    text=${chat.latest && (imageOf(chat.latest) ? text('picture') : chat.latest.content)}
    @click=${() => showChat(chat)}
  >
    <app-portrait slot="start" user-id=${othersIn(chat)[0]?.id ?? ''} name=${name}></app-portrait>
    <small slot="end">${ago(chat.activeTime)}</small>
  </app-list-item>`
}

declare global {
  interface HTMLElementTagNameMap {
    'app-chats-panel': ChatsPanel
  }
}
