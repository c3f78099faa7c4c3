import { html } from 'lit'
import { text } from '../../texts'
import '../../widgets/controls/button'
import '../../widgets/layout/message'

/** What a list of friends says as long as there are none. */
export const noFriends = (add: () => void) =>
  html`<app-empty icon="friends" text=${text('noFriendsYet')}>
    <app-button icon="addFriend" @click=${add}>${text('addFriends').trim()}</app-button>
  </app-empty>`
