/*
 * Holds the two forms for adding something to a folder: a name with languages for an own topic, or
 * a whole text for a notebook. `TopicListActivity` imports it only when the learner taps the
 * button, and gets `createOwnTopic` along with it.
 */
import { newOwnId } from '../../../shared/basics/own-ids'
import type { Topic } from '../../../shared/records'
import { LanguageId, TopicType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import type { TaskDraft } from '../../data/content/tasks'
import { openKept } from '../../frame/kept-form'
import { fill } from '../../widgets/tell'
import { TopicName } from './topic-name'

export { createOwnTopic } from '../../data/content/own-topics'

/** Asks for the name and the languages of a new topic. */
export function nameTopic() {
  const languages = { frontLanguage: LanguageId.english, backLanguage: settings().nativeLangId }
  return fill(new TopicName(), { languages }).show()
}

/** Lets the learner write a text for a notebook. `save` returns whether it succeeded. */
export const writeTask = (notebook: Topic, save: (task: TaskDraft) => Promise<boolean>) =>
  openKept(
    `new text ${notebook.id}`,
    newForm(notebook),
    (title = '', description = '', content = '', id = '', cardId = '') =>
      save({ title, description, content, id, cardId }),
  )

/**
 * The order of the fields must match the parameters in `writeTask`: title, description, content,
 * id, card id. The last two have no label and only carry ids made once per form.
 */
const newForm = ({ type }: Topic) => ({
  heading: text(type === TopicType.speaking ? 'createSpeaking' : 'createWriting'),
  fields: [
    { label: text('title'), missing: text('noTopicTitle') },
    { label: text('description'), rows: 3 },
    { label: text('content'), rows: 10, missing: text('noContent') },
    { value: newOwnId() },
    { value: newOwnId() },
  ],
})
