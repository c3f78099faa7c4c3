/*
 * Reads card sets from other services and turns their JSON into Topic and Card records. A source
 * exists for each service whose address is set, under its SetSource code. Searching and opening go
 * through get, which names the client by token or client id, while enter posts a sign-in code
 * straight through ask. There an unsuccessful answer below 500 becomes undefined, which callers
 * turn into an empty or missing result; other failures end as a Refused.
 */
import { toMarkup } from '../../shared/learning/card-texts'
import { Card, Topic } from '../../shared/records'
import { SetSource } from '../../shared/records/codes'
import { Refused } from '../basics/refused'
import { outsideTimeoutMs } from '../basics/timeouts'

export interface OutsideSettings {
  /** Of its programming interface. */
  address: string
  /** The page where learners give access to their private sets; empty if there is none. */
  signInPage: string
  clientId: string
  clientSecret: string
}

export type OutsideSources = ReadonlyMap<number, OutsideSource>

/**
 * Each key is the prefix of a service's variables, as in QUIZLET_URL and QUIZLET_SIGN_IN.
 */
const names = { QUIZLET: SetSource.quizlet, COURSEHERO: SetSource.courseHero }

/** Those that the settings name. */
export function outsideSources(settings: NodeJS.ProcessEnv): OutsideSources {
  const sources = new Map<number, OutsideSource>()
  for (const [name, code] of Object.entries(names)) {
    const address = settings[`${name}_URL`]
    // The address alone decides whether a service is there; without it the other variables have no
    // effect.
    if (!address) continue
    const source = new OutsideSource({
      address,
      signInPage: settings[`${name}_SIGN_IN`] ?? '',
      clientId: settings[`${name}_CLIENT`] ?? 'Lz8Fv3Xc6B',
      clientSecret: settings[`${name}_SECRET`] ?? '',
    })
    sources.set(code, source)
  }
  return sources
}

/**
 * The answers are only cast to this shape, never checked, so hasId and toTopic convert each value
 * before use.
 */
interface OutsideSet {
  id: number | string
  title?: string
  description?: string
  created_by?: string
  term_count?: number
  terms?: { term?: string; definition?: string; image?: { url?: string } | null }[]
}

const mostFound = 50
/** Of one account: as many as can be imported together. */
const mostOwned = 1000
const mostCards = 2000

/** Another service with card sets. */
export class OutsideSource {
  constructor(private readonly settings: OutsideSettings) {}

  get signInPage() {
    const { clientId, signInPage } = this.settings
    if (!signInPage) return ''
    const query = new URLSearchParams({
      response_type: 'code',
      client_id: clientId,
      scope: 'read',
    })
    return `${signInPage}?${query}`
  }

  /** Sets about something or, `byAccount`, those of somebody there. */
  async find(search: string, byAccount: boolean, token?: string): Promise<Topic[]> {
    const path = byAccount
      ? `users/${encodeURIComponent(search)}/sets`
      : `search/sets?q=${encodeURIComponent(search)}`
    const answer = (await this.get(path, token)) as OutsideSet[] | { sets?: OutsideSet[] }
    // A service may answer with a bare list or with one under `sets`; undefined from ask becomes
    // an empty list.
    const sets = Array.isArray(answer) ? answer : (answer?.sets ?? [])
    // Filtering comes before the cut, so sets without a usable id don't use up the limit.
    return sets
      .filter(hasId)
      .slice(0, byAccount ? mostOwned : mostFound)
      .map(toTopic)
  }

  /** A set with its cards. */
  async open(id: string, token?: string): Promise<Topic | undefined> {
    const set = (await this.get(`sets/${encodeURIComponent(id)}`, token)) as OutsideSet | undefined
    if (!set || !hasId(set)) return undefined
    const topic = toTopic(set)
    topic.cards = (set.terms ?? []).slice(0, mostCards).map(({ term, definition, image }) =>
      Card.create({
        frontText: toMarkup(String(term ?? '')),
        backText: toMarkup(String(definition ?? '')),
        backImage: /^https:\/\//.test(image?.url ?? '') ? image?.url : '',
      }),
    )
    return topic
  }

  /** Exchanges the code that the sign-in page gave for a token, if it is a good one. */
  async enter(code: string): Promise<string | undefined> {
    const { clientId, clientSecret } = this.settings
    const answer = await this.ask('oauth/token', {
      method: 'POST',
      headers: { Authorization: `Basic ${btoa(`${clientId}:${clientSecret}`)}` },
      body: new URLSearchParams({ grant_type: 'authorization_code', code }),
    })
    // A refused code makes ask return undefined; the empty object keeps the destructuring from
    // throwing.
    const { access_token: token } = (answer ?? {}) as { access_token?: unknown }
    return typeof token === 'string' ? token : undefined
  }

  private get(path: string, token?: string) {
    // The base only lets a relative path be parsed and is dropped again below. Without a token,
    // `search/sets?q=cat` goes on as `search/sets?q=cat&client_id=` and the id.
    const address = new URL(path, 'https://unused/')
    // A token names the client already.
    if (!token) address.searchParams.set('client_id', this.settings.clientId)
    const headers = token ? { Authorization: `Bearer ${token}` } : undefined
    return this.ask(address.pathname.slice(1) + address.search, { headers })
  }

  /** Returns nothing for what isn't there. */
  private async ask(path: string, request: RequestInit): Promise<unknown> {
    const address = `${this.settings.address.replace(/\/$/, '')}/${path}`
    try {
      const signal = AbortSignal.timeout(outsideTimeoutMs)
      const response = await fetch(address, { ...request, signal })
      if (response.ok) return await response.json()
      // Errors from 500 on are thrown into the catch below, so they end like a timeout or broken
      // JSON.
      if (response.status < 500) return undefined
      throw new Error(`It answers ${response.status}`)
    } catch (error) {
      console.warn(`${new URL(address).host} gives no card sets: ${error}`)
      throw new Refused('notOffered', 'The other service does not answer')
    }
  }
}

/**
 * Takes numbers and strings alike: 42 and '42' pass, while a missing id, 'a1' or 19 digits don't.
 */
const hasId = ({ id }: OutsideSet) => /^\d{1,18}$/.test(String(id))

/**
 * With neither a count nor terms, Number gives NaN, which `|| 0` turns into 0.
 */
const toTopic = (set: OutsideSet) =>
  Topic.create({
    importedId: String(set.id),
    name: String(set.title ?? '').slice(0, 200),
    description: String(set.description ?? '').slice(0, 2000),
    totalCardNum: Number(set.term_count ?? set.terms?.length) || 0,
    userId: String(set.created_by ?? ''),
    userName: String(set.created_by ?? ''),
  })
