/** The cache needs addresses as keys. This one is never requested. */
const addressOf = (name: string) => `https://media.invalid/${encodeURI(name)}`

const nameAt = (address: string) => decodeURI(address.slice(addressOf('').length))

const addresses = new Map<string, string>()

const open = () => globalThis.caches.open('media')

/** Pictures and sounds on the device, by names such as "images/a/1.png". */
export const mediaFiles = {
  /** The browser's cache is only available on HTTPS pages. */
  get areHere() {
    return 'caches' in globalThis
  },

  /** Returns an address that the page can use to show or play the file, if it is on the device. */
  async find(name: string): Promise<string | undefined> {
    const known = addresses.get(name)
    if (known || !mediaFiles.areHere) return known
    const kept = await (await open()).match(addressOf(name))
    if (!kept) return undefined
    const address = URL.createObjectURL(await kept.blob())
    addresses.set(name, address)
    return address
  },

  async read(name: string): Promise<Blob | undefined> {
    if (!mediaFiles.areHere) return undefined
    return (await (await open()).match(addressOf(name)))?.blob()
  },

  /** Only checks whether the file exists, which is faster for many files. */
  async has(name: string): Promise<boolean> {
    return addresses.has(name) || (await (await open()).match(addressOf(name))) !== undefined
  },

  async save(name: string, content: Blob): Promise<void> {
    await (await open()).put(addressOf(name), new Response(content))
    forget(name)
  },

  async remove(isUnwanted: (name: string) => boolean): Promise<void> {
    if (!mediaFiles.areHere) return
    const cache = await open()
    for (const request of await cache.keys()) {
      const name = nameAt(request.url)
      if (!isUnwanted(name)) continue
      await cache.delete(request)
      forget(name)
    }
  },

  /** Moves all files of a folder. */
  async move(from: string, to: string): Promise<void> {
    if (!mediaFiles.areHere) return
    const cache = await open()
    for (const request of await cache.keys()) {
      const name = nameAt(request.url)
      const file = name.startsWith(from) && (await cache.match(request))
      if (!file) continue
      await mediaFiles.save(to + name.slice(from.length), await file.blob())
      await cache.delete(request)
      forget(name)
    }
  },
}

function forget(name: string) {
  const address = addresses.get(name)
  if (address) URL.revokeObjectURL(address)
  addresses.delete(name)
}
