import { Refused } from '../basics/refused'
import { outsideTimeoutMs } from '../basics/timeouts'

/** Services of others that the app asks through this one, so that no key is in the page. */
export interface Lookups {
  readonly translation?: { readonly address: string; readonly key: string }
  readonly pictures?: { readonly address: string; readonly key: string; readonly engine: string }
  /** Says which advertisements the phone apps show. */
  readonly ads?: { readonly address: string }
}

export function lookupsOf(variables: Readonly<Record<string, string | undefined>>): Lookups {
  const { TRANSLATION_URL, TRANSLATION_KEY = '' } = variables
  const { PICTURES_URL, PICTURES_KEY = '', PICTURES_ENGINE = '', ADS_URL } = variables
  return {
    ...(TRANSLATION_URL && { translation: { address: TRANSLATION_URL, key: TRANSLATION_KEY } }),
    ...(PICTURES_URL && {
      pictures: { address: PICTURES_URL, key: PICTURES_KEY, engine: PICTURES_ENGINE },
    }),
    ...(ADS_URL && { ads: { address: ADS_URL } }),
  }
}

/** Returns the JSON with which such a service answers. */
export async function askLookup<T extends object>(
  address: string,
  query: Record<string, string>,
  method = 'GET',
): Promise<T> {
  try {
    const response = await fetch(`${address}?${new URLSearchParams(query)}`, {
      method,
      signal: AbortSignal.timeout(outsideTimeoutMs),
    })
    if (!response.ok) throw new Error(`status ${response.status}`)
    return (await response.json()) as T
  } catch (error) {
    // The address holds the key, so it isn't logged.
    console.warn(`${new URL(address).host} gives no answer: ${error}`)
    throw new Refused('noAnswer', 'Another service gives no answer')
  }
}
