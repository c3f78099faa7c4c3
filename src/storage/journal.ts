import type { Change } from './connection'
import type { DatabaseName } from './databases'

/** Changes to a database that may not have reached it yet. */
export interface JournalEntry {
  readonly id: string
  readonly name: DatabaseName
  readonly changes: readonly Change[]
}

/** `key` increases with each entry. */
export type StoredEntry = JournalEntry & { readonly key: number }

const table = 'entries'
let opening: Promise<IDBDatabase> | undefined

/**
 * Stores changes until SQLite has them. The journal is in IndexedDB, which is there from the start and
 * stores a change even if the page or the browser ends right after it, unlike `localStorage`. All
 * functions reject if the browser refuses to store data.
 */
export const journal = {
  /** Resolves with the entry's key when the entry is stored. */
  add: (entry: JournalEntry) => run('readwrite', store => store.add(entry)) as Promise<number>,

  /** All entries in the order in which they were added. */
  load: (): Promise<readonly StoredEntry[]> => run('readonly', store => store.getAll()),

  /** Removes all entries between two keys at once, so that what remains is always the end. */
  remove: (first: number, last = first) =>
    run('readwrite', store => store.delete(IDBKeyRange.bound(first, last))),
}

async function run<T>(mode: IDBTransactionMode, ask: (store: IDBObjectStore) => IDBRequest<T>) {
  opening ??= open()
  const transaction = (await opening).transaction(table, mode)
  const request = ask(transaction.objectStore(table))
  // Without this, the browser would drop the change if the page is left at this moment. Chromium before 127
  // loses the result of a read that is committed like this.
  if (mode === 'readwrite') transaction.commit()
  await new Promise((resolve, reject) => {
    transaction.oncomplete = resolve
    transaction.onabort = () => reject(transaction.error)
  })
  return request.result
}

const open = () =>
  new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('journal', 1)
    request.onupgradeneeded = () =>
      request.result.createObjectStore(table, { keyPath: 'key', autoIncrement: true })
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
