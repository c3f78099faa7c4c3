/*
 * Builds the side menu's entries as nested arrays, one inner array for each group. Login state,
 * admin right and edition are read during the call, so a list built before a login is out of date
 * and `menuItems` has to run again. The entries carry callbacks, and nothing opens until one is
 * called.
 */
import { EditionConfig } from '../../shared/editions/config'
import { isAdmin } from '../../shared/people/users'
import { TalkType } from '../../shared/records/codes'
import { text } from '../../shared/texts'
import { appId } from '../core/edition'
import { goToOwn, panels } from '../core/panels'
import { currentPlace, goTo, type PlainPlaceName } from '../core/places'
import { currentUser, isLoggedIn } from '../core/session'
import type { IconName } from '../widgets/signs/icons'

export interface MenuItem {
  icon: IconName
  label: string
  /**
   * The side menu passes this straight to a click listener, so it is called with the event, and
   * its result is ignored.
   */
  open: () => unknown
  /** The menu marks it while it is new. */
  isTutorial?: true
}

/** The menu for the current learner, in groups. */
export function menuItems(): MenuItem[][] {
  // Returns a function, so `currentPlace()` is read at the tap and not when the menu is built.
  const place = (name: PlainPlaceName) => () => goTo({ name, previous: currentPlace() })
  /** For screens that need an account. */
  const own = (name: PlainPlaceName) => () => goToOwn({ name, previous: currentPlace() })
  // An array of one or none, so that spreading it adds no gap to the group.
  const only = (isShown: boolean, item: MenuItem) => (isShown ? [item] : [])
  const logIn = () => panels.login({ next: currentPlace() })

  // The order here is the order on the screen.
  return [
    [
      ...only(!isLoggedIn(), { icon: 'login', label: text('login'), open: logIn }),
      {
        icon: 'discussion',
        label: text('discussion'),
        open: () => panels.discussion(appId(), TalkType.item),
      },
      { icon: 'post', label: text('post'), open: own('posts') },
      { icon: 'friends', label: text('friendActivities'), open: own('friends') },
      { icon: 'chat', label: text('chat'), open: panels.chats },
    ],
    [
      { icon: 'lesson', label: text('classes'), open: place('classes') },
      { icon: 'challenge', label: text('challenge'), open: own('challenge') },
      { icon: 'statistics', label: text('statistics'), open: place('statistics') },
    ],
    [
      { icon: 'feedback', label: text('feedback'), open: panels.feedback },
      { icon: 'settings', label: text('setting'), open: place('settings') },
      ...only(EditionConfig.hasTutorial, {
        icon: 'help',
        label: text('tutorial'),
        open: place('tutorial'),
        isTutorial: true,
      }),
      ...only(isAdmin(currentUser()), {
        icon: 'folder',
        label: text('topicPicker'),
        open: place('topicPicker'),
      }),
      { icon: 'info', label: text('about'), open: place('about') },
      ...only(isLoggedIn(), { icon: 'logout', label: text('logout'), open: panels.logOut }),
    ],
  ]
}
