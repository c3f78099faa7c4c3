/*
 * Makes quiz questions about the countries of a region from the `world-countries` data: capitals,
 * flags, currencies and land borders. Each exported function drops the countries that are doubtful
 * for its subject, keeps those of the region, puts the best known first and turns them into
 * questions. Wrong answers are listed with the preferred ones first, and their order is mixed with
 * the country's code as the seed. The tables use two-letter codes, except where pairs of
 * neighbours and remarks about them need the three-letter codes in which the data lists borders.
 */
import countries, { type Country } from 'world-countries'
import { newQuestion, type Question } from '../questions/question'
import { mixed } from './mixed'

/**
 * Countries whose capital is disputed, moving or not unique, so that a question could have several
 * right answers.
 */
const doubtfulCapitals = ['BI', 'BJ', 'BO', 'CI', 'GQ', 'ID', 'IL', 'LK', 'NR', 'SZ', 'YE', 'ZA']
/** Countries whose currency is changing, or that use several. */
const doubtfulMoney = ['BG', 'BO', 'CU', 'LB', 'LR', 'SV', 'VE', 'YE', 'ZW']
/** Countries whose flag looks like another one, or has changed since the pictures were drawn. */
const doubtfulFlags = ['AF', 'ID', 'LU', 'MC', 'RO', 'SY', 'TD']
/** Countries with disputed borders, or with borders only through overseas territories. */
const doubtfulBorders = 'AE EG FR GB IL LK MA NL OM RS RU SD SS ZW'.split(' ')
/**
 * Pairs that are neither a right nor a wrong answer for each other. They must be written as
 * `pairOf` writes them, with the codes in alphabetical order: "IND-AFG" would never match.
 */
const disputedNeighbours = ['AFG-IND', 'CHN-PAK', 'AFG-CHN', 'ARM-AZE', 'IND-PAK', 'KHM-THA']

/** Borders that are missing in the data. */
const newBorders = ['CAN-DNK']
/**
 * Added to the list of neighbours, by three-letter code. Each begins with a space because it
 * directly follows the full stop of that list.
 */
const remarks: Record<string, string> = {
  CAN: ' Since 2022 the border with Denmark runs across Hans Island in the Arctic.',
  DNK: ' Since 2022 the border with Canada runs across Hans Island in the Arctic.',
}

/** Sorts countries from the best known to the least known, since topics become more difficult. */
const byFame =
  `US GB FR DE IT ES CN JP RU IN CA AU BR EG GR MX TR PT NL SE CH IE AT BE NO DK PL FI KR TH VN
  ZA AR UA IL SA IR IQ AE PK ID PH MY SG NG KE MA CZ HU HR IS RO NZ CU CL PE CO VE JM SY AF KP ET TN DZ GH
  BD LK NP BG RS SK SI LU MC MT CY EE LV LT BY AL BA MK ME MD GE AM AZ KZ UZ MN LB JO QA KW OM YE BH KH LA
  MM BO EC UY PY SN CM CI UG TZ ZW ZM MG LY SD SO RW CD AO MZ ML CR PA DO HT GT HN NI SV FJ BS BB TT BT MV
  BN TM KG TJ TL NA BW MU SC CG GA NE TD BF GN BJ TG SL LR MR ER DJ BI MW LS SZ GM GW GQ CF CV ST KM SS PG
  WS TO VU SB KI TV NR PW MH FM GY SR BZ LC GD AG DM VC KN AD SM LI VA`.split(/\s+/)

/**
 * A lower number means better known, with 0 for the United States. A code that is missing in
 * `byFame` gets -1 and would come before all others, so a new country needs an entry there.
 */
const fame = ({ cca2 }: Country) => byFame.indexOf(cca2)
/**
 * Sorts a copy, since `sort` would otherwise change the caller's list.
 */
const famousFirst = (list: readonly Country[]) => [...list].sort((a, b) => fame(a) - fame(b))

/**
 * Makes a filter for one subject. Only members of the United Nations pass, which keeps out
 * territories. Since each subject has its own list, Indonesia is left out for capitals and flags
 * but can still be asked for its currency.
 */
const unless = (doubtful: readonly string[]) => (country: Country) =>
  country.unMember && !doubtful.includes(country.cca2)

/**
 * The data knows a single region "Americas", which is divided here by subregion. "North America"
 * is all of it except South America, so it includes Central America and the Caribbean. Other names
 * must match the data exactly: an unknown one gives no error, just an empty topic.
 */
const within = (region: string) => (country: Country) =>
  region === 'South America'
    ? country.subregion === region
    : region === 'North America'
      ? country.region === 'Americas' && country.subregion !== 'South America'
      : country.region === region

/**
 * This is also the key for countries in `otherNames`, so an entry there has to use the common name
 * of the data.
 */
const nameOf = (country: Country) => country.name.common

/** Cities that are taken for the capital of a country, most of them in the country itself. */
const otherCities: Record<string, string> = {
  AE: 'Dubai, Sharjah',
  AO: 'Huambo',
  AR: 'Córdoba, Rosario, Mendoza, Salta, La Plata',
  AT: 'Salzburg, Graz',
  AU: 'Sydney, Melbourne, Perth, Brisbane, Adelaide',
  BD: 'Chittagong',
  BE: 'Antwerp, Bruges',
  BR: 'Rio de Janeiro, São Paulo, Salvador, Recife, Manaus',
  BZ: 'San Ignacio',
  CA: 'Toronto, Vancouver, Montreal',
  CH: 'Zurich, Geneva',
  CL: 'Valparaíso, Concepción, Antofagasta, Temuco, Arica',
  CM: 'Douala',
  CN: 'Shanghai, Hong Kong',
  CO: 'Medellín, Cali, Cartagena, Barranquilla, Bucaramanga',
  CR: 'Limón',
  CU: 'Santiago de Cuba',
  CZ: 'Brno',
  DE: 'Munich, Hamburg, Frankfurt',
  DK: 'Aarhus',
  DO: 'Punta Cana',
  DZ: 'Oran',
  EC: 'Guayaquil, Cuenca, Manta, Ambato, Loja',
  EG: 'Alexandria, Luxor',
  ES: 'Barcelona, Seville',
  FI: 'Turku, Tampere',
  FJ: 'Nadi, Lautoka, Labasa, Sigatoka, Savusavu',
  FM: 'Kolonia, Weno, Hagåtña, Koror, Saipan',
  FR: 'Marseille, Lyon',
  GB: 'Manchester, Birmingham',
  GH: 'Kumasi',
  GR: 'Thessaloniki',
  GY: 'Linden, New Amsterdam, Bartica, Lethem, Mabaruma',
  HN: 'San Pedro Sula',
  HR: 'Split, Dubrovnik',
  IE: 'Cork, Galway',
  IN: 'Mumbai, Kolkata',
  IQ: 'Basra, Mosul',
  IR: 'Isfahan',
  IT: 'Milan, Venice',
  JM: 'Montego Bay, Negril',
  JP: 'Osaka, Kyoto',
  KE: 'Mombasa',
  KI: 'Christmas Island, Papeete, Avarua, Nouméa, Alofi, Pago Pago',
  KR: 'Busan',
  KZ: 'Almaty',
  LY: 'Benghazi',
  MA: 'Casablanca, Marrakesh',
  MH: 'Saipan, Hagåtña, Avarua, Koror, Papeete',
  MM: 'Yangon, Mandalay',
  MX: 'Cancún, Guadalajara',
  NG: 'Lagos, Kano',
  NI: 'Granada, León',
  NL: 'Rotterdam, The Hague',
  NO: 'Bergen',
  NZ: 'Auckland, Christchurch, Queenstown, Dunedin, Hamilton',
  PE: 'Cusco, Arequipa, Trujillo, Iquitos, Piura',
  PG: 'Lae, Mount Hagen, Madang, Goroka, Wewak',
  PH: 'Cebu City, Davao City',
  PK: 'Karachi, Lahore',
  PL: 'Kraków, Gdańsk',
  PT: 'Porto, Faro',
  PW: 'Koror, Pago Pago, Saipan, Hagåtña, Nouméa, Papeete',
  PY: 'Ciudad del Este, Encarnación, Concepción, Luque, Villarrica',
  RU: 'Saint Petersburg',
  SA: 'Jeddah, Mecca',
  SB: 'Gizo, Auki, Tulagi, Kirakira, Noro',
  SE: 'Gothenburg, Malmö',
  SR: 'Nieuw Nickerie, Lelydorp, Moengo, Albina, Brokopondo',
  TO: 'Neiafu, Pangai, Alofi, Avarua, Pago Pago',
  TR: 'Istanbul, Izmir',
  TT: 'San Fernando',
  TV: 'Pago Pago, Vaitupu, Alofi, Papeete, Nouméa, Avarua',
  UA: 'Odesa, Lviv',
  US: 'New York, Los Angeles',
  UY: 'Punta del Este, Salto, Paysandú, Rivera, Colonia',
  VE: 'Maracaibo, Valencia, Barquisimeto, Mérida, Maturín',
  VN: 'Ho Chi Minh City, Da Nang',
  VU: 'Luganville, Isangel, Lakatoro, Sola, Norsup',
  WS: 'Pago Pago, Salelologa, Asau, Papeete, Avarua',
  ZM: 'Livingstone, Ndola',
  ZW: 'Bulawayo',
}

/** With so many, no capitals of other countries are needed, which would be known after their question. */
const enoughCities = 5

/** Alternative or former names, unless `spellingsOf` makes them. */
const otherNames: Record<string, string[]> = {
  'Addis Ababa': ['Addis Abeba'],
  'Antigua and Barbuda': ['Antigua'],
  Ashgabat: ['Ashkhabad'],
  Asmara: ['Asmera'],
  Beijing: ['Peking'],
  Bern: ['Berne'],
  'Bosnia and Herzegovina': ['Bosnia', 'Bosnia-Herzegovina'],
  Brunei: ['Brunei Darussalam'],
  'Cape Verde': ['Cabo Verde'],
  'Central African Republic': ['CAR'],
  China: ["People's Republic of China"],
  Comoros: ['Comoro Islands'],
  Czechia: ['Czech Republic', 'The Czech Republic'],
  Dhaka: ['Dacca'],
  'DR Congo': ['Congo', 'Democratic Republic of the Congo', 'Democratic Republic of Congo', 'DRC'],
  Eswatini: ['Swaziland'],
  Hanoi: ['Ha Noi'],
  Ireland: ['Republic of Ireland'],
  'Ivory Coast': ["Côte d'Ivoire", 'the Ivory Coast'],
  Kathmandu: ['Katmandu'],
  Kyiv: ['Kiev'],
  Kyrgyzstan: ['Kirghizstan', 'Kirgizstan'],
  'Marshall Islands': ['Marshalls'],
  Micronesia: ['Federated States of Micronesia'],
  Myanmar: ['Burma'],
  Naypyidaw: ['Nay Pyi Taw'],
  Netherlands: ['Holland'],
  Ngerulmud: ['Melekeok'],
  'North Korea': ['DPRK'],
  'North Macedonia': ['Macedonia'],
  Reykjavik: ['Reykjavík'],
  Russia: ['Russian Federation'],
  'Saint Kitts and Nevis': ['Saint Kitts'],
  'Saint Vincent and the Grenadines': ['Saint Vincent'],
  Santiago: ['Santiago de Chile'],
  Seychelles: ['the Seychelles'],
  'South Korea': ['Republic of Korea', 'Korea'],
  'South Tarawa': ['Tarawa'],
  Suriname: ['Surinam'],
  'São Tomé and Príncipe': ['São Tomé'],
  Tehran: ['Teheran'],
  'Timor-Leste': ['East Timor'],
  'Trinidad and Tobago': ['Trinidad'],
  Türkiye: ['Turkey'],
  'Ulan Bator': ['Ulaanbaatar', 'Ulan Baatar'],
  'United Arab Emirates': ['UAE', 'the UAE', 'Emirates', 'the Emirates'],
  'United Kingdom': ['UK', 'the UK', 'Great Britain', 'Britain'],
  'United States': ['USA', 'the USA', 'US', 'the US', 'United States of America', 'America'],
  'Vatican City': ['Vatican', 'the Vatican', 'Holy See'],
  'Washington D.C.': ['Washington'],
}

/** The names that learners may type besides this one. English texts often leave out the accents. */
function variantsOf(name: string): string[] {
  // The name itself goes through `spellingsOf` too. "São Tomé and Príncipe" thus gets five
  // variants: without accents, with "&", with both changes, and its short name "São Tomé" with and
  // without accents.
  const names = [name, ...(otherNames[name] ?? [])].flatMap(spellingsOf)
  // Replacements that don't apply return the name unchanged, so "Paris" comes out eight times. The
  // set and the filter reduce that to no variants at all.
  return [...new Set(names)].filter(other => other !== name)
}

/**
 * Each replacement starts from the given name, and they aren't combined: "Saint Kitts and Nevis"
 * gives "Saint Kitts & Nevis" and "St Kitts and Nevis", but not "St Kitts & Nevis". Only the
 * removal of accents is applied to every spelling.
 */
const spellingsOf = (name: string) =>
  [
    name,
    name.replace(' and ', ' & '),
    name.replace(/^(Saint|St\.) /, 'St '),
    name.replace(/^St\. /, 'Saint '),
  ].flatMap(spelling => [spelling, spelling.normalize('NFD').replace(/\p{M}/gu, '')])

/** The name with an article, if it needs one inside a sentence. */
const withArticle =
  /^(Bahamas|Central African|Comoros|DR Congo|Dominican|Gambia|Maldives|Marshall|Netherlands|Philippines|Republic|Solomon|United)/
/**
 * The pattern looks at the beginning of the name only. "Dominican" therefore finds the Dominican
 * Republic but not Dominica, and "United" covers three countries.
 */
const inSentence = (country: Country) =>
  withArticle.test(nameOf(country)) ? `the ${nameOf(country)}` : nameOf(country)

/** Whether the country's name gives the capital away, as with Luxembourg or Kuwait City. */
const isObvious = ({ name, capital }: Country) =>
  name.common.split(/[ -]/).some(word => word.length > 3 && capital[0]!.includes(word))

/**
 * Shared by the questions and the cards, so that both cover the same countries. The number of
 * capitals must be checked before `isObvious`, which reads the first one and would fail on a
 * country without any.
 */
const withCapitals = (region: string) =>
  countries
    .filter(unless(doubtfulCapitals))
    .filter(within(region))
    .filter(country => country.capital.length === 1 && !isObvious(country))

/**
 * Wrong answers are first the well-known cities from `otherCities`, then capitals of the same
 * subregion, then those of the whole region. Australia has five cities in the table and needs no
 * capitals; Canada has three, so capitals follow.
 */
export function capitals(region: string): Question[] {
  const all = withCapitals(region)
  return famousFirst(all).map(country => {
    const near = all.filter(({ subregion }) => subregion === country.subregion)
    // Mixes by the name of the country and only then takes the capital. Each list has its own
    // call, so nearby capitals stay ahead of the others.
    const names = (list: Country[]) => mixed(list, country.cca2, nameOf).map(c => c.capital[0]!)
    const answer = country.capital[0]!
    const cities = otherCities[country.cca2]?.split(', ') ?? []
    return newQuestion(country.cca2, {
      text: `What is the capital of ${inSentence(country)}?`,
      answers: [answer],
      wrong: cities.length < enoughCities ? [...cities, ...names(near), ...names(all)] : cities,
      variants: variantsOf(answer),
      isPair: true,
    })
  })
}

/**
 * Cards show just the name of the country, without a sentence, and have no wrong answers.
 */
export const capitalCards = (region: string): Question[] =>
  famousFirst(withCapitals(region)).map(country => {
    const answer = country.capital[0]!
    const text = nameOf(country)
    return newQuestion(country.cca2, { text, answers: [answer], variants: variantsOf(answer) })
  })

/**
 * Learners may type the name with its article, such as "the Netherlands", which is why that form
 * is among the variants.
 */
export const flags = (region: string): Question[] =>
  famousFirst(countries.filter(unless(doubtfulFlags)).filter(within(region))).map(country =>
    newQuestion(country.cca2, {
      picture: country.flag,
      answers: [nameOf(country)],
      variants: [inSentence(country), ...variantsOf(nameOf(country))],
    }),
  )

/** The currency without its adjective, since "Polish złoty" would give the country away. */
const unitOf = (currency: string) =>
  /CFA franc$/.test(currency)
    ? 'CFA franc'
    : currency.replace(' sterling', '').split(' ').at(-1)!.toLowerCase()

/** Whether the country's name contains its currency, as with Sierra Leone and the leone. */
const isInName = (unit: string, country: Country) =>
  nameOf(country)
    .toLowerCase()
    .split(' ')
    .some(word => word.slice(0, 4) === unit.slice(0, 4))

/**
 * Limits questions about the euro, dollar and CFA franc. They are so common that guessing them would
 * often be right.
 */
const mostOfAKind = 5

/**
 * Has to run before `unitOf`, so that the unit is spelt in the same way. "British pound" becomes
 * "pound sterling", from which `unitOf` makes "pound", and the explanation can still give the full
 * name.
 */
const british = (currency: string) =>
  currency
    .replace('ruble', 'rouble')
    .replace('British pound', 'pound sterling')
    .replace('Guyanese', 'Guyana')

/**
 * Two letters are enough to call units similar: "dinar" and "dirham" never appear in the same
 * question.
 */
const firstLetters = (unit: string) => unit.slice(0, 2)

export function currencies(region: string): Question[] {
  // Sorting comes first because the limit per unit keeps the earliest countries: in Europe the
  // euro is asked for France, Germany, Italy, Spain and Greece, and no longer for Portugal.
  // Countries with their currency in their name are removed before the counting, so they don't use
  // up a place.
  const all = famousFirst(countries.filter(unless(doubtfulMoney)).filter(within(region)))
    .flatMap(country => {
      // A country with no currency or with several gives an empty list, which `flatMap` drops.
      const [currency, ...more] = Object.values(country.currencies)
      return currency && !more.length
        ? [{ country, currency: british(currency.name), unit: unitOf(british(currency.name)) }]
        : []
    })
    .filter(({ country, unit }) => !isInName(unit, country))
    .filter(
      ({ unit }, index, list) =>
        list.slice(0, index).filter(each => each.unit === unit).length < mostOfAKind,
    )
  // Fills up the wrong answers where a region has few units of its own. All six begin differently,
  // so for "franc" the other five still remain.
  const usual = ['dollar', 'pound', 'franc', 'peso', 'dinar', 'rupee']

  return all.map(({ country, currency, unit }) => {
    const units = mixed([...new Set(all.map(each => each.unit))], country.cca2)
    // Excludes similar wrong answers, which would be half right ("franc" for "CFA franc") or confusing
    // ("som" and "soʻm").
    const fits = (other: string) =>
      !unit.includes(other) && !other.includes(unit) && firstLetters(unit) !== firstLetters(other)
    // `fits` also removes the right answer, since a unit includes itself. The usual units come
    // last and are used only after those of the region.
    const others = [...units, ...usual].filter(fits)
    // Keeps the first unit for each pair of first letters, so that wrong answers differ from one
    // another as well. This also removes usual units that the region already has.
    const unlike = others.filter(
      (other, index) =>
        others.findIndex(each => firstLetters(each) === firstLetters(other)) === index,
    )
    // The answer is the bare unit, and the explanation adds what was cut off: "złoty" is explained
    // with "Polish złoty".
    return newQuestion(country.cca2, {
      text: `What is the currency of ${inSentence(country)}?`,
      answers: [unit],
      wrong: unlike,
      explanation:
        unit === 'euro'
          ? 'It is one of the countries that share the euro.'
          : currency === unit
            ? undefined
            : `Its full name is the ${currency}.`,
    })
  })
}

/**
 * Sorting makes the order of the arguments irrelevant: Denmark and Canada give "CAN-DNK" either
 * way.
 */
const pairOf = (a: Country, b: Country) => [a.cca3, b.cca3].sort().join('-')

/** Checks both countries, since a border that only one of them lists is an error in the data. */
const border = (a: Country, b: Country) =>
  (a.borders.includes(b.cca3) && b.borders.includes(a.cca3)) || newBorders.includes(pairOf(a, b))

/**
 * Asks for one neighbour of each country. Both the answer and the wrong ones come from the same
 * region and exclude countries with doubtful borders, while the explanation looks at the whole
 * world. France can't be the answer for Germany, for example, but is in the list of its
 * neighbours.
 */
export function neighbours(region: string): Question[] {
  const all = countries.filter(unless(doubtfulBorders)).filter(within(region))
  const disputed = (a: Country, b: Country) => disputedNeighbours.includes(pairOf(a, b))

  return famousFirst(all).flatMap(country => {
    // The country itself must go, as it has no border with itself and would count as a wrong
    // answer. Disputed pairs are removed here, before right and wrong answers are separated, so
    // they can't become either.
    const others = mixed(all, country.cca2, nameOf).filter(
      other => other !== country && !disputed(country, other),
    )
    // Takes the first match in the mixed order, so the seed decides which of several neighbours is
    // the answer.
    const neighbour = others.find(other => border(country, other))
    const far = others.filter(other => !border(country, other))
    const near = far.filter(({ subregion }) => subregion === country.subregion)
    // Islands have no neighbour to ask for, and in a small region fewer than three wrong answers
    // may be left. Such countries are skipped without an error.
    if (!neighbour || far.length < 3) return []
    // Searches all countries, with other regions and territories, since the explanation claims to
    // be complete. `border` adds the borders from `newBorders` here too.
    const known = countries.filter(other => border(country, other))
    const list = known.map(nameOf).sort().join(', ')
    // If any neighbour isn't a member of the United Nations, the whole explanation is left out,
    // not just that name.
    return [
      newQuestion(country.cca2, {
        text: `Which country has a land border with ${inSentence(country)}?`,
        answers: [nameOf(neighbour)],
        wrong: [...near, ...far].map(nameOf),
        explanation: known.every(other => other.unMember)
          ? `All its neighbours: ${list}.${remarks[country.cca3] ?? ''}`
          : undefined,
      }),
    ]
  })
}
