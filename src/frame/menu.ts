import { noteChange } from '../widgets/controls/double-tap'
import { fetched } from './missing-part'
import type { SideMenu } from './side-menu'

let menu: SideMenu | undefined

/** The menu itself is loaded with the first tap on its button. */
export async function openMenu() {
  const part = await fetched(() => import('./side-menu'))
  if (!part || menu) return
  // A double tap would also hit the learner's name, which appears where the menu button is.
  noteChange()
  menu = new part.SideMenu()
  document.body.append(menu)
  document.documentElement.classList.add('menu-open')
}

/** Returns whether the menu was open. */
export function closeMenu() {
  const open = menu
  if (open) noteChange()
  menu = undefined
  open?.close()
  document.documentElement.classList.remove('menu-open')
  return open !== undefined
}
