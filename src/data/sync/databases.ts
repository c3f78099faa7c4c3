import type { Databases } from '../../storage/store'

let opened: Databases | undefined

/** The databases of this device. The app opens them before its first screen. */
export function databases(): Databases {
  if (!opened) throw new Error('The databases are not open yet')
  return opened
}

export function useDatabases(next: Databases) {
  opened = next
}
