import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { ui, withLoading } from '../../core/ui'
import { personOf } from '../../data/people/people'
import { noteChange } from '../../widgets/controls/double-tap'

/** Opens what others see of a person. The page waits, so that nothing else opens first. */
export async function showPerson(id: string) {
  noteChange()
  const person = await withLoading(() => personOf(id))
  if (person) panels.person(person)
  else ui.toast(text('personGone'))
}
