/** Names in the cache have to be addresses; nobody ever asks this one for anything. */
const addressOf = (name: string) => `https://media.invalid/${encodeURI(name)}`

const addresses = new Map<string, string>()

const open = () => globalThis.caches.open('media')

/** Pictures and sounds that are kept on the device, by names such as "images/a/1.png". */
export const mediaFiles = {
  /** Pages that came over an open connection may keep nothing. */
  get areHere() {
    return 'caches' in globalThis
  },

  /** An address by which the page can show or play the file, if it is here. */
  async find(name: string): Promise<string | undefined> {
    const known = addresses.get(name)
    if (known || !mediaFiles.areHere) return known
    const kept = await (await open()).match(addressOf(name))
    if (!kept) return undefined
    const address = URL.createObjectURL(await kept.blob())
    addresses.set(name, address)
    return address
  },

  /** Looks only: many files are asked for at once. */
  async has(name: string): Promise<boolean> {
    return addresses.has(name) || (await (await open()).match(addressOf(name))) !== undefined
  },

  async save(name: string, content: Blob): Promise<void> {
    await (await open()).put(addressOf(name), new Response(content))
    forget(name)
  },
}

function forget(name: string) {
  const address = addresses.get(name)
  if (address) URL.revokeObjectURL(address)
  addresses.delete(name)
}
