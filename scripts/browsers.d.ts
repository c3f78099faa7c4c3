// Completes the description of the oldest browsers.

/** Known to them, but missing in the description. */
interface FileSystemDirectoryHandle {
  keys(): AsyncIterableIterator<string>
}

/** Harmless where it is unknown. */
interface RequestInit {
  priority?: 'high' | 'low' | 'auto'
}

/** Only used as a type. */
type AutoFill = string

/** Missing in the page; the same code also runs in Node. */
declare var process: { env: Record<string, string | undefined> } | undefined
