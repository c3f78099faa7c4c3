import { Refused } from '../basics/refused'
import { outsideTimeoutMs } from '../basics/timeouts'

export interface SocialSettings {
  /** Of the network's programming interface. */
  readonly address?: string
  /** The page on which people sign in there. */
  readonly page?: string
  /** The app as the network knows it. */
  readonly appId: string
  readonly secret: string
}

/** From the environment; without them the sign-in isn't offered. */
export function socialSettings(variables: NodeJS.ProcessEnv): SocialSettings | undefined {
  const { SOCIAL_APP_ID: appId, SOCIAL_APP_SECRET: secret } = variables
  const { SOCIAL_ADDRESS: address, SOCIAL_PAGE: page } = variables
  return appId && secret ? { appId, secret, address, page } : undefined
}

export interface SocialPerson {
  readonly id: string
  readonly name: string
  readonly email: string
  /** Their ids in the network; missing when it doesn't say. */
  readonly friendIds?: readonly string[]
}

const mostPages = 50

/**
 * The social network with whose account people may sign in. A token is only asked about and forgotten:
 * it is neither kept nor written to any log.
 */
export class SocialNetwork {
  private readonly address: string
  /** Where the app sends people to sign in; it adds where to go afterwards. */
  readonly page: string

  constructor(private readonly settings: SocialSettings) {
    const { address = 'https://graph.facebook.com', appId } = settings
    const { page = 'https://www.facebook.com/dialog/oauth' } = settings
    this.address = address.replace(/\/$/, '')
    const query = { client_id: appId, response_type: 'token', scope: 'email,user_friends' }
    this.page = `${page}?${new URLSearchParams(query)}`
  }

  /**
   * The owner of a token, as the network says, if the token was made for this app. `count` may refuse an owner who has
   * sent too many.
   */
  async whoHas(
    token: string,
    count: (id: string) => Promise<unknown> = async () => {},
  ): Promise<SocialPerson> {
    const { appId, secret } = this.settings
    const signal = AbortSignal.timeout(outsideTimeoutMs)
    // Invented tokens end here. The network only lets an app ask so much in its own name.
    const mine = { fields: 'id,name,email', access_token: token }
    const person = await this.ask('/me', mine, signal)
    const id = textOf(person.id)
    if (!id) throw foreign()
    await count(id)
    const asked = { input_token: token, access_token: `${appId}|${secret}` }
    const { data } = await this.ask('/debug_token', asked, signal)
    const {
      is_valid: isValid,
      app_id: app,
      user_id: user,
    } = (data ?? {}) as Record<string, unknown>
    if (isValid !== true || String(app) !== appId || id !== String(user)) throw foreign()
    return {
      id,
      name: textOf(person.name),
      email: textOf(person.email),
      friendIds: await this.friendsOf(id, token, signal).catch(() => undefined),
    }
  }

  /** All pages of the list. One without a list, as an expired token gives it, says nothing of friends. */
  private async friendsOf(id: string, token: string, signal: AbortSignal) {
    const friendIds: string[] = []
    let after: string | undefined
    for (let page = 0; page < mostPages; page++) {
      const query = { fields: 'name', access_token: token, ...(after && { after }) }
      const { data, paging } = await this.ask(`/v2.5/${id}/friends`, query, signal)
      if (!Array.isArray(data)) return undefined
      for (const friend of data as { id?: unknown; Id?: unknown }[]) {
        const friendId = textOf(friend.Id ?? friend.id)
        if (friendId) friendIds.push(friendId)
      }
      const { next, cursors } = (paging ?? {}) as { next?: unknown; cursors?: { after?: unknown } }
      after = textOf(cursors?.after)
      if (!next || !after) break
    }
    return friendIds
  }

  private async ask(path: string, query: Record<string, string>, signal: AbortSignal) {
    const address = `${this.address}${path}?${new URLSearchParams(query)}`
    // The address holds the token, so nothing of a failure may be passed on.
    const answer = await fetch(address, { signal })
      .then(response => response.json() as Promise<Record<string, unknown>>)
      .catch(() => undefined)
    if (!answer) throw new Refused('impossible', 'The social network does not answer')
    return answer
  }
}

const textOf = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

const foreign = () => new Refused('notAllowed', 'The social network does not know this sign-in')
