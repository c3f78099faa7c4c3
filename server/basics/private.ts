import { chmodSync, statSync } from 'node:fs'

const forOthers = 0o077

/** Keeps other users of the machine from a file or folder, if it exists. */
export function makePrivate(path: string) {
  try {
    const { mode } = statSync(path)
    if (mode & forOthers) chmodSync(path, mode & ~forOthers)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOENT') return
    console.warn(`Other users of this machine may read ${path}: ${(error as Error).message}`)
  }
}
