import { html } from 'lit'
import { text } from '../../../shared/texts'
import '../../widgets/controls/button'
import '../../widgets/layout/message'

/** Shown instead of an empty list of friends. */
export const noFriends = (add: () => void) =>
  html`<app-empty icon="friends" text=${text('noFriendsYet')}>
    <app-button icon="addFriend" @click=${add}>${text('addFriends').trim()}</app-button>
  </app-empty>`
