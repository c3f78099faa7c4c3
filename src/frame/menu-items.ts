import { appId } from '../core/edition'
import { panels } from '../core/panels'
import { currentPlace, goTo, hasPlace } from '../core/places'
import { currentUser, isLoggedIn } from '../core/session'
import { EditionConfig } from '../model/edition'
import { isAdmin } from '../model/users'
import { text } from '../texts'
import type { IconName } from '../widgets/icons'

export interface MenuItem {
  icon: IconName
  label: string
  open: () => unknown
}

/** The entries for whoever uses the app now, in their language, without those that lead nowhere. */
export function menuItems(): MenuItem[] {
  const { chats, discussion, feedback, login, logOut } = panels
  const items: MenuItem[] = []
  const add = (icon: IconName, label: string, open: MenuItem['open'] | undefined | false) => {
    if (open) items.push({ icon, label, open })
  }
  const place = (
    name:
      | 'challenge'
      | 'homePage'
      | 'statistics'
      | 'setting'
      | 'tutorial'
      | 'about'
      | 'topicPicker',
  ) => hasPlace(name) && (() => goTo({ name, previous: currentPlace() }))

  add('login', text('login'), !isLoggedIn() && login && (() => login({ next: currentPlace() })))
  add('discussion', text('discussion'), discussion && (() => discussion(appId(), 1)))
  add('lesson', text('classes'), place('homePage'))
  add('friends', text('friendActivities'), hasPlace('friend') && openFriends)
  add('chat', text('chat'), chats)
  add('post', text('post'), hasPlace('post') && (() => goTo({ name: 'post' })))
  add('challenge', text('challenge'), place('challenge'))
  add('statistics', text('statistics'), place('statistics'))
  add('comment', text('feedback'), feedback)
  add('settings', text('setting'), place('setting'))
  add('help', text('tutorial'), EditionConfig.nestsContent && place('tutorial'))
  add('folder', text('topicPicker'), isAdmin(currentUser()) && place('topicPicker'))
  add('info', text('about'), place('about'))
  add('logout', text('logout'), isLoggedIn() && logOut)
  return items
}

/** Only learners with an account have friends. */
function openFriends() {
  const next = { name: 'friend', previous: currentPlace() } as const
  if (isLoggedIn()) goTo(next)
  else void panels.login?.({ next, message: text('loginRequired') })
}
