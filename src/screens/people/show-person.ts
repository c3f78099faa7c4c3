import { panels } from '../../core/panels'
import { ui } from '../../core/ui'
import { personOf } from '../../data/people/people'
import { text } from '../../texts'

/** Opens what others see of a person. */
export async function showPerson(id: string) {
  const person = await personOf(id)
  if (person) panels.friendDetail(person)
  else ui.toast(text('personGone'))
}
