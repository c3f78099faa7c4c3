import { parseJson } from '../../shared/records/json'
import { on } from '../core/events'
import { onSession, perPerson, session, userId } from '../core/session'
import { keepDraft, keptDraft } from '../data/people/unsent'
import { Mutex } from '../data/sync/mutex'
import { type Field, TextForm } from '../widgets/dialogs/text-form'
import { fill } from '../widgets/tell'

export interface Form {
  /** What was typed. */
  draft?: unknown
  /** The form calls this with each change, and without a draft when it is empty. */
  keep?: (draft?: unknown) => void
}

/** One after the other, so that the next person doesn't read a text that is still being moved or deleted. */
const mutex = new Mutex()

/** The forms into which a person has typed, first perhaps as a guest and then with an account. */
class Forms {
  private readonly known = new Map<string, Promise<Form>>()
  /** The names of those that have a text. */
  private readonly begun = new Set<string>()
  /** Under whose id the texts are stored. */
  private author = userId()

  constructor() {
    const { person } = session()
    const here = new AbortController()
    const follow = () => {
      if (session().person === person) this.moveTo(userId())
      else here.abort()
    }
    onSession(follow, here.signal)
  }

  get<F extends Form>(name: string, make: () => F): Promise<F> {
    const form = this.recall(name, this.known.get(name) ?? make())
    this.known.set(name, form)
    return form as Promise<F>
  }

  recallAgain(name: string) {
    const form = this.known.get(name)
    if (form) this.known.set(name, this.recall(name, form))
  }

  drop(name: string) {
    this.known.delete(name)
    this.store(name, '')
  }

  /** Restores what was typed before the app was closed, or in another window. */
  private recall(name: string, opened: Form | Promise<Form>): Promise<Form> {
    const { author, begun } = this
    // Begins to wait at once, since a login meanwhile waits for the form in its turn.
    return mutex.runExclusive(async () => {
      const form = await opened
      const typed = await keptDraft(author, name).catch(console.warn)
      if (typed && !begun.has(name)) {
        form.draft = parseJson(typed) ?? form.draft
        begun.add(name)
      }
      form.keep = draft => this.store(name, draft ? JSON.stringify(draft) : '')
      return form
    })
  }

  private store(name: string, content: string) {
    const { author, begun } = this
    if (content) begun.add(name)
    else begun.delete(name)
    mutex.runExclusive(() => keepDraft(author, name, content)).catch(console.warn)
  }

  /**
   * Takes the texts along to the account, unless that has begun the same form. After a log-out, the next guest would find
   * what stayed under the guest's id.
   */
  private moveTo(author: string) {
    const before = this.author
    if (author === before) return
    this.author = author
    const move = async (name: string, form: Form) => {
      const [own, typed] = [await keptDraft(author, name), await keptDraft(before, name)]
      if (own) {
        form.draft = parseJson(own) ?? form.draft
        this.begun.add(name)
      } else await keepDraft(author, name, typed)
      await keepDraft(before, name, '')
    }
    for (const [name, form] of this.known) {
      const moved = mutex.runExclusive(async () => move(name, await form)).catch(console.warn)
      const opened = moved.then(() => form)
      this.known.set(name, opened)
    }
  }
}

const forms = perPerson(() => new Forms())

/**
 * Returns the form of this name with what the learner has typed into it, even if the app was closed
 * meanwhile. Until `dropForm` it is the same element, so its heading and labels have to be set each time.
 */
export const keptForm = <F extends Form>(name: string, make: () => F): Promise<F> =>
  forms().get(name, make)

/** Opens a form whose texts are kept until they are saved. */
export async function openKept(
  name: string,
  look: Pick<TextForm, 'fields' | 'heading'> & Partial<Pick<TextForm, 'action'>>,
  save: TextForm['save'],
) {
  const form = await keptForm(name, () => new TextForm())
  const again = ({ startsAnew }: Field, position: number) =>
    startsAnew ? undefined : form.draft[position]
  fill(form, form.isShowing ? look : { ...look, draft: look.fields.map(again) })
  form.save = async (...texts) => {
    const isSaved = await save(...texts)
    if (isSaved) dropForm(name)
    return isSaved
  }
  const closed = form.show()
  // The learner may come from another window, and have begun the form there.
  on('LearnerDataChangedEvent', () => forms().recallAgain(name), form.signal)
  await closed
}

/** Called when the learner has saved what was typed, or doesn't want it. */
export const dropForm = (name: string) => forms().drop(name)
