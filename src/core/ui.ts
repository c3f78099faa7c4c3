import { text } from '../../shared/texts'
import { refusals } from '../../shared/wire/refusals'
import { panels } from './panels'

/** Messages and dialogs for code that may not import the widgets. */
export interface Ui {
  toast(text: string): void
  /** Returns the index of the pressed button, or nothing if the dialog was closed in another way. */
  ask(question: Question): Promise<number | undefined>
  /**
   * Shows the loading dialog until the returned function is called. With several calls, it stays until
   * all are finished.
   */
  loading(text?: string): () => void
}

export interface Question {
  title?: string
  text: string
  /** The first button confirms. */
  buttons: string[]
}

const silentUi: Ui = {
  toast: () => {},
  ask: async () => undefined,
  loading: () => () => {},
}

let current = silentUi

/** Set by the start code, and by tests. */
export function setUi(next: Ui | undefined) {
  current = next ?? silentUi
}

export const ui: Ui = {
  toast: text => current.toast(text),
  ask: question => current.ask(question),
  loading: text => current.loading(text),
}

/** Shows the loading dialog if the work takes longer than a moment. */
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

/** What is read of a `CallFailure` and other errors. */
interface Failure {
  readonly code?: unknown
  readonly problem?: unknown
}

/**
 * Runs a task and shows a message if it fails: `gone` if the service refuses since what this is about was deleted. Returns
 * whether it succeeded.
 */
export async function attempt(
  work: () => Promise<unknown>,
  gone?: string,
  unreachable?: string,
): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    tellFailure(error, isGone(error) ? gone : undefined, unreachable)
    return false
  }
}

/** Whether the service refuses since what a request is about was deleted. A refused file can have the same code. */
export function isGone(error: unknown) {
  const { code, problem } = (error ?? {}) as Failure
  return problem === 'refused' && code === refusals.impossible
}

/** Shows why an action of the learner failed. */
export function tellFailure(
  error: unknown,
  otherwise = text('errorOccurred'),
  unreachable = text('unreachable'),
) {
  console.error(error)
  const { code, problem } = (error ?? {}) as Failure
  // The learner is being logged out, and told why.
  if (code === refusals.locked) return
  if (code === refusals.needsAccount) panels.signInAgain(true)
  else if (code === refusals.tooManyAttempts) ui.toast(text('tooManyAttempts'))
  else if (problem === 'refusedFile') ui.toast(text('uploadRefused'))
  else if (code === refusals.noRoom) ui.toast(text('accountFull'))
  else if (problem === 'offline') ui.toast(text('offlineMode'))
  else if (problem === 'full') ui.toast(text('storageFull'))
  else ui.toast(problem === 'network' ? unreachable : otherwise)
}
