import type { Databases } from '../../storage/store'

let opened: Databases | undefined
let isLoading = false

/** The databases of this device. The app opens them before its first screen. */
export function databases(): Databases {
  if (!opened) throw new Error('The databases are not open yet')
  return opened
}

/** On a first visit, `loading` resolves when SQLite is there. */
export function useDatabases(next: Databases, loading?: Promise<unknown>) {
  opened = next
  isLoading = loading !== undefined
  loading?.then(() => {
    isLoading = false
  }, console.warn)
}

/**
 * Whether SQLite is still loading on a first visit. Records can be saved and looked up, but all other
 * queries have to wait.
 */
export const isFirstVisit = () => isLoading
