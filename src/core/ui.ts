import { refusals } from '../model/wire/refusals'
import { text } from '../texts'
import { panels } from './panels'

/** What any folder may say to the learner, without knowing how it is shown. */
export interface Speaker {
  toast(text: string): void
  /** Returns the position of the pressed button, or nothing when the dialog was closed otherwise. */
  ask(question: Question): Promise<number | undefined>
  /** Shows the loading dialog until the returned function is called; it stays while anybody needs it. */
  loading(text?: string): () => void
}

export interface Question {
  title?: string
  text: string
  /** The first button is the one that agrees. */
  buttons: string[]
}

const silent: Speaker = {
  toast: () => {},
  ask: async () => undefined,
  loading: () => () => {},
}

let speaker = silent

/** The widget kit hands itself in at start; tests hand in their own. */
export function speakThrough(next: Speaker | undefined) {
  speaker = next ?? silent
}

export const ui: Speaker = {
  toast: text => speaker.toast(text),
  ask: question => speaker.ask(question),
  loading: text => speaker.loading(text),
}

/** Waits for work that is usually done at once; when it isn't, the learner sees that the tap was heard. */
export async function withLoading<T>(work: () => Promise<T>): Promise<T> {
  let endLoading = () => {}
  const timer = setTimeout(() => {
    endLoading = ui.loading()
  }, 300)
  try {
    return await work()
  } finally {
    clearTimeout(timer)
    endLoading()
  }
}

/** Does what may fail, and tells the learner when it did. Returns whether it went well. */
export async function attempt(work: () => Promise<unknown>): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    tellFailure(error)
    return false
  }
}

/** Says why something failed that the learner waited for. */
export function tellFailure(error: unknown, otherwise = text('errorOccurred')) {
  console.error(error)
  const { code, problem } = (error ?? {}) as { code?: unknown; problem?: unknown }
  if (code === refusals.needsAccount) panels.signInAgain(true)
  else ui.toast(problem === 'offline' ? text('offlineMode') : otherwise)
}
