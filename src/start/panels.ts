import { panels } from '../core/panels'
import { goTo } from '../core/places'
import { attempt, ui, withLoading } from '../core/ui'
import { logOut } from '../data/account'
import { tellMissingPart } from '../frame/missing-part'
import { text } from '../texts'

/** Gives the panels that any screen may open to those that can't reach them. */
export function installPanels() {
  Object.assign(panels, {
    async login({ next, message }) {
      const part = await withLoading(() => import('../screens/login/login-panel')).catch(
        tellMissingPart,
      )
      if (!part) return false
      const closed = new part.LoginPanel().show()
      if (message) ui.toast(message)
      const isDone = Boolean(await closed)
      if (isDone && next) goTo(next)
      return isDone
    },

    async logOut() {
      if (!(await attempt(logOut))) return
      ui.toast(text('loggedOut'))
      goTo({ name: 'home' })
    },
  } satisfies typeof panels)
}
