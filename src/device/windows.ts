import { newUuid } from '../../shared/basics/uuid'

/** The same until this page is closed. */
const ownWindow = newUuid()
const prefix = 'playing'

/**
 * Tells the app's other windows that a game is open here, until the signal is aborted or the page is closed. Otherwise
 * they would take it for an interrupted one, and save or continue it.
 */
export function announceGame(id: string, signal?: AbortSignal) {
  const left = new Promise(resolve => signal?.addEventListener('abort', resolve))
  globalThis.navigator?.locks
    ?.request([prefix, ownWindow, id].join(' '), () => left)
    .catch(console.warn)
}

/** The games that are open in other windows, also in hidden ones. */
export async function gamesElsewhere(): Promise<ReadonlySet<string>> {
  const { held = [] } = (await globalThis.navigator?.locks?.query().catch(console.warn)) ?? {}
  const names = held.map(({ name = '' }) => name.split(' '))
  return new Set(
    names.flatMap(([kind, page, id = '']) => (kind === prefix && page !== ownWindow ? [id] : [])),
  )
}
