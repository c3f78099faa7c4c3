/*
 * Passes questions of the app on to outside services for translations, pictures and
 * advertisements, and reduces the answers to what the app can use. A service without settings is
 * refused as `notOffered` before anything else. Translations and picture searches then check their
 * input, count the request against the caller's limits and only then ask. Fields of the answers
 * are typed as `unknown` and tested before use.
 */
import { EditionConfig } from '../../shared/editions/config'
import { Card } from '../../shared/records'
import { languages } from '../../shared/texts/languages'
import { Refused } from '../basics/refused'
import { type Caller, everyone } from '../callers/caller'
import type { RateLimits } from '../callers/rate-limits'
import { askLookup } from '../outside/lookups'
import { defineMethods } from './method'

const longestWord = 100
const longestSearch = 200
const picturesPerPage = 10

/**
 * Gives `undefined` for an unknown id, which `translate` refuses.
 */
const codeOf = (id: number) =>
  languages.find(({ languageId }) => languageId === id)?.shortLanguageCode

/**
 * The link has to end with the extension, so one with a query after `.jpg` is dropped as well.
 */
const hasPictureName = (link: unknown): link is string =>
  typeof link === 'string' && /^https?:.*\.(jpg|png|jpeg)$/i.test(link)

/** In a quarter of an hour: these services cost money. A class may share an address. */
const mostAsked = 300
const mostAskedThere = 2000

export const lookups = defineMethods({
  translate: {
    way: 'read',
    callers: everyone,
    asksOtherServices: true,
    async run(caller, { word = '', from, to }, { rateLimits, lookups: { translation } }) {
      if (!translation) throw new Refused('notOffered', 'There is no translation service')
      const [source, target] = [codeOf(from), codeOf(to)]
      if (!source || !target || !word.trim() || word.length > longestWord) {
        throw new Refused('impossible', 'This can not be translated')
      }
      // Counted after the checks, so a request refused for its input uses up nothing.
      await count(rateLimits, caller)
      const { address, key } = translation
      const answer = await askLookup<{ data?: { translations?: { translatedText?: unknown }[] } }>(
        address,
        { key, q: word, source, target },
      )
      const texts = (answer.data?.translations ?? []).flatMap(({ translatedText: found }) =>
        typeof found === 'string' && found ? [found] : [],
      )
      // The first text is the main translation and the others are alternatives. Without any, the
      // card gets an empty text and an empty list.
      const [backText = '', ...backTexts] = texts
      return Card.create({
        frontText: word,
        frontLanguage: from,
        backLanguage: to,
        backText,
        backTexts,
      })
    },
  },

  /** The app asks without words to learn whether pictures can be searched here. */
  findPictures: {
    way: 'read',
    callers: everyone,
    asksOtherServices: true,
    async run(caller, { words = '', page }, { rateLimits, lookups: { pictures } }) {
      if (!pictures) throw new Refused('notOffered', 'There is no search for pictures')
      const q = words.trim().slice(0, longestSearch)
      // Comes after the check for the service and before the count, so a question without words
      // gets a refusal or an empty list at no cost.
      if (!q) return []
      await count(rateLimits, caller)
      const { address, key, engine: cx } = pictures
      // `start` counts results from 1: page 1 begins at 11. For page 0 it is left out, as
      // spreading `false` adds nothing.
      const answer = await askLookup<{ items?: { link?: unknown }[] }>(address, {
        key,
        cx,
        q,
        searchType: 'image',
        alt: 'json',
        ...(page > 0 && { start: String(page * picturesPerPage + 1) }),
      })
      return (answer.items ?? []).map(({ link }) => link).filter(hasPictureName)
    },
  },

  getAds: {
    way: 'read',
    callers: everyone,
    asksOtherServices: true,
    async run(_caller, { platform }, { lookups: { ads } }) {
      if (!ads) throw new Refused('notOffered', 'There are no advertisements')
      const query = {
        appname: EditionConfig.appName.replaceAll(' ', '_'),
        platform: platform === 'ios' ? 'ios' : 'android',
        provider: '0',
      }
      // Settings with and without a final slash give the same address.
      const address = `${ads.address.replace(/\/$/, '')}/getads`
      return JSON.stringify(await askLookup<object>(address, query, 'POST'))
    },
  },
})

/**
 * Each request counts twice, for the caller and for their network. Six callers with 300 each make
 * 1800 and fit within the 2000 of one network, but seven don't.
 */
async function count(rateLimits: RateLimits, { id, network }: Caller) {
  await rateLimits.count(`lookups of ${id}`, mostAsked)
  await rateLimits.count(`lookups from ${network}`, mostAskedThere)
}
