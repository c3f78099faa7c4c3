import { preferences } from '../device/preferences'

/** After opening the menu this many times, the learner has noticed the tutorial. */
const enoughVisits = 3

const visits = async () => Number(await preferences.get('menuVisits'))

/** Whether the menu marks the tutorial as new. */
export const isTutorialNew = async () =>
  !(await preferences.get('show_tutorial_new-tutorial')) && (await visits()) < enoughVisits

export const countMenuVisit = async () =>
  preferences.set('menuVisits', String(Math.min((await visits()) + 1, enoughVisits)))
