import { vi } from 'vitest'

/** Keeps requests waiting that match. Returns how many do, and the function that lets them go on. */
export function holdRequests(isHeld: (address: string, body: string) => boolean) {
  const { fetch } = globalThis
  const held: (() => void)[] = []
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    if (isHeld(address, String(request.body))) {
      await new Promise<void>(resolve => void held.push(resolve))
    }
    return fetch(address, request)
  })
  const release = () => {
    vi.stubGlobal('fetch', fetch)
    for (const goOn of held) goOn()
  }
  return { count: () => held.length, release }
}
