import { text } from '../texts'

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
    console.error(error)
    const isOffline = (error as { problem?: unknown } | undefined)?.problem === 'offline'
    ui.toast(text(isOffline ? 'offlineMode' : 'errorOccurred'))
    return false
  }
}
