import { preferences } from '../device/preferences'

/** Whoever has opened the menu that often has seen where the tutorial is. */
const enoughVisits = 3

const visits = async () => Number(await preferences.get('menuVisits'))

/** Whether the menu points to the tutorial, as to something new. */
export const isTutorialNew = async () =>
  !(await preferences.get('show_tutorial_new-tutorial')) && (await visits()) < enoughVisits

export const countMenuVisit = async () =>
  preferences.set('menuVisits', String(Math.min((await visits()) + 1, enoughVisits)))
