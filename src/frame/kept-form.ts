import { parseJson } from '../../shared/records/json'
import { perPerson, userId } from '../core/session'
import { keepDraft, keptDraft } from '../data/people/unsent'
import type { TextForm } from '../widgets/dialogs/text-form'

export interface Form {
  /** What was typed. */
  draft?: unknown
  /** The form calls this with each change, and without a draft when it is empty. */
  keep?: (draft?: unknown) => void
}

const forms = perPerson(() => new Map<string, Promise<Form>>())

/**
 * Returns the form of this name with what the learner has typed into it, even if the app was closed
 * meanwhile. It is kept until `dropForm`.
 */
export function keptForm<F extends Form>(name: string, make: () => F): Promise<F> {
  const known = forms()
  const form = known.get(name) ?? recall(name, make())
  known.set(name, form)
  return form as Promise<F>
}

async function recall(name: string, form: Form) {
  const typed = await keptDraft(userId(), name).catch(console.warn)
  if (typed) form.draft = parseJson(typed) ?? form.draft
  form.keep = draft => store(name, draft ? JSON.stringify(draft) : '')
  return form
}

/** Opens a form whose texts are kept until they are saved. */
export async function openKept(name: string, make: () => TextForm, save: TextForm['save']) {
  const form = await keptForm(name, make)
  form.save = async (...texts) => {
    const isSaved = await save(...texts)
    if (isSaved) dropForm(name)
    return isSaved
  }
  await form.show()
}

/** Called when the learner has saved what was typed, or doesn't want it. */
export function dropForm(name: string) {
  forms().delete(name)
  store(name, '')
}

const store = (name: string, content: string) =>
  void keepDraft(userId(), name, content).catch(console.warn)
