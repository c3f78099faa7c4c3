import type { Topic } from '../../../shared/records'
import { LanguageId, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { perPerson } from '../../core/session'
import { settings } from '../../core/settings'
import type { TaskDraft } from '../../data/content/tasks'
import { TextForm } from '../../widgets/dialogs/text-form'
import { fill } from '../../widgets/tell'
import { TopicName } from './topic-name'

export { createOwnTopic } from '../../data/content/own-topics'

/** Asks for the name and the languages of a new topic. */
export function nameTopic() {
  const languages = { frontLanguage: LanguageId.english, backLanguage: settings().nativeLangId }
  return fill(new TopicName(), { languages }).show()
}

/** The forms for new texts, by notebook. They keep an unfinished text when the learner goes back. */
const forms = perPerson(() => new Map<Id, TextForm>())

/** Lets the learner write a text for a notebook. `save` returns whether it succeeded. */
export async function writeTask(notebook: Topic, save: (task: TaskDraft) => Promise<boolean>) {
  const begun = forms()
  const form = begun.get(notebook.id!) ?? newForm(notebook)
  begun.set(notebook.id!, form)
  form.save = async (title = '', description = '', content = '') => {
    const isSaved = await save({ title, description, content })
    if (isSaved) begun.delete(notebook.id!)
    return isSaved
  }
  await form.show()
}

const newForm = ({ type }: Topic) =>
  fill(new TextForm(), {
    heading: text(type === TopicType.speaking ? 'createSpeaking' : 'createWriting'),
    fields: [
      { label: text('title'), missing: text('noTopicTitle') },
      { label: text('description'), rows: 3 },
      { label: text('content'), rows: 10, missing: text('noContent') },
    ],
  })
