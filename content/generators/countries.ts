import countries, { type Country } from 'world-countries'
import { type Question, question } from '../question'
import { mixed, threeOthers } from './choose'

/**
 * Countries about which a question could have two right answers, or one that people dispute:
 * several capitals, a seat of government elsewhere, a capital that is moving.
 */
const doubtfulCapitals = ['BI', 'BJ', 'BO', 'CI', 'GQ', 'ID', 'IL', 'LK', 'NR', 'SZ', 'YE', 'ZA']
/** The money is changing, or people pay with several kinds. */
const doubtfulMoney = ['BG', 'BO', 'CU', 'LB', 'LR', 'SV', 'VE', 'YE', 'ZW']
/** Flags that look like another country's, or that changed after the pictures were drawn. */
const doubtfulFlags = ['AF', 'ID', 'LU', 'MC', 'RO', 'SY', 'TD']
/** Borders that are disputed, or that only exist through territories overseas. */
const doubtfulBorders = 'AE EG FR GB IL LK MA NL OM RS RU SD SS ZW'.split(' ')
const disputedNeighbours = ['AFG-IND', 'CHN-PAK', 'AFG-CHN', 'ARM-AZE', 'IND-PAK', 'KHM-THA']

const unless = (doubtful: readonly string[]) => (country: Country) =>
  country.unMember && !doubtful.includes(country.cca2)

const within = (region: string) => (country: Country) =>
  region === 'South America'
    ? country.subregion === region
    : region === 'North America'
      ? country.region === 'Americas' && country.subregion !== 'South America'
      : country.region === region

const nameOf = (country: Country) => country.name.common

/** Names that read well inside a sentence. */
const withArticle =
  /^(Bahamas|Central African|Comoros|DR Congo|Dominican|Gambia|Maldives|Marshall|Netherlands|Philippines|Republic|Solomon|United)/
const inSentence = (country: Country) =>
  withArticle.test(nameOf(country)) ? `the ${nameOf(country)}` : nameOf(country)

/** Kuwait City or Luxembourg would tell the answer. */
const isObvious = ({ name, capital }: Country) =>
  name.common.split(/[ -]/).some(word => word.length > 3 && capital[0]!.includes(word))

const withCapitals = (region: string) =>
  countries
    .filter(unless(doubtfulCapitals))
    .filter(within(region))
    .filter(country => country.capital.length === 1 && !isObvious(country))

export function capitals(region: string): Question[] {
  const all = withCapitals(region)
  return mixed(all, 'capitals', nameOf).map(country => {
    const near = all.filter(({ subregion }) => subregion === country.subregion)
    const names = (list: Country[]) => mixed(list, country.cca2, nameOf).map(c => c.capital[0]!)
    const answer = country.capital[0]!
    return question(country.cca2, {
      text: `What is the capital of ${inSentence(country)}?`,
      answers: [answer],
      wrong: threeOthers(answer, names(near), names(all)),
    })
  })
}

export const capitalCards = (region: string): Question[] =>
  mixed(withCapitals(region), 'cards', nameOf).map(country =>
    question(country.cca2, { text: nameOf(country), answers: [country.capital[0]!] }),
  )

export const flags = (region: string): Question[] =>
  mixed(countries.filter(unless(doubtfulFlags)).filter(within(region)), 'flags', nameOf).map(
    country => question(country.cca2, { picture: country.flag, answers: [nameOf(country)] }),
  )

/** "Polish złoty" would tell the answer, so the question asks for the unit alone. */
const unitOf = (currency: string) =>
  /CFA franc$/.test(currency) ? 'CFA franc' : currency.split(' ').at(-1)!.toLowerCase()

const begin = (unit: string) => unit.slice(0, 2)

export function currencies(region: string): Question[] {
  const all = countries
    .filter(unless(doubtfulMoney))
    .filter(within(region))
    .flatMap(country => {
      const [currency, ...more] = Object.values(country.currencies)
      return currency && !more.length
        ? [{ country, currency: currency.name, unit: unitOf(currency.name) }]
        : []
    })
    .filter(({ country, unit }) => unit.slice(0, 4) !== nameOf(country).slice(0, 4).toLowerCase())
  const usual = ['dollar', 'pound', 'franc', 'peso', 'dinar', 'rupee']

  return mixed(all, 'money', ({ country }) => country.cca2).map(({ country, currency, unit }) => {
    const units = mixed([...new Set(all.map(each => each.unit))], country.cca2)
    // "franc" beside "CFA franc", or "króna" beside "krone", would be half right; "som" beside "soʻm" confuses.
    const fits = (other: string) =>
      !unit.includes(other) && !other.includes(unit) && begin(unit) !== begin(other)
    const others = [...units, ...usual].filter(fits)
    const unlike = others.filter(
      (other, index) => others.findIndex(each => begin(each) === begin(other)) === index,
    )
    return question(country.cca2, {
      text: `What is the currency of ${inSentence(country)}?`,
      answers: [unit],
      wrong: threeOthers(unit, unlike),
      explanation:
        unit === 'euro'
          ? 'It is one of the countries that share the euro.'
          : currency === unit
            ? undefined
            : `Its full name is ${currency}.`,
    })
  })
}

const border = (a: Country, b: Country) => a.borders.includes(b.cca3) || b.borders.includes(a.cca3)

export function neighbours(region: string): Question[] {
  const all = countries.filter(unless(doubtfulBorders)).filter(within(region))
  const disputed = (a: Country, b: Country) =>
    disputedNeighbours.includes([a.cca3, b.cca3].sort().join('-'))

  return mixed(all, 'neighbours', nameOf).flatMap(country => {
    const others = mixed(all, country.cca2, nameOf).filter(
      other => other !== country && !disputed(country, other),
    )
    const neighbour = others.find(other => border(country, other))
    const far = others.filter(other => !border(country, other))
    const near = far.filter(({ subregion }) => subregion === country.subregion)
    if (!neighbour || far.length < 3) return []
    const known = countries.filter(other => border(country, other))
    const list = known.map(nameOf).sort().join(', ')
    return [
      question(country.cca2, {
        text: `Which of these countries has a land border with ${inSentence(country)}?`,
        answers: [nameOf(neighbour)],
        wrong: threeOthers(nameOf(neighbour), near.map(nameOf), far.map(nameOf)),
        explanation: known.every(other => other.unMember)
          ? `All its neighbours: ${list}.`
          : undefined,
      }),
    ]
  })
}
