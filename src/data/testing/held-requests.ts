import { vi } from 'vitest'

/** Keeps requests waiting that match. Returns how many do, and functions that let them go on, or never arrive. */
export function holdRequests(isHeld: (address: string, body: string) => boolean) {
  const { fetch } = globalThis
  const held: ((isBroken: boolean) => void)[] = []
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    if (isHeld(address, String(request.body))) {
      const isBroken = await new Promise<boolean>(resolve => void held.push(resolve))
      if (isBroken) throw new TypeError('The connection broke')
    }
    return fetch(address, request)
  })
  const end = (isBroken: boolean) => {
    vi.stubGlobal('fetch', fetch)
    for (const goOn of held) goOn(isBroken)
  }
  return { count: () => held.length, release: () => end(false), breakOff: () => end(true) }
}
