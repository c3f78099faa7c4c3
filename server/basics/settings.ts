type Variables = Readonly<Record<string, string | undefined>>

/** A setting without which the service can't start; the message is for whoever runs it. */
export class SettingsError extends Error {}

interface Rule {
  readonly fits: (value: string) => boolean
  /** What a value has to be. */
  readonly form: string
  /** Going on without it would put the data or the service where nobody looks for them. */
  readonly isVital?: boolean
}

const anything: Rule = { fits: () => true, form: '' }
const address: Rule = {
  fits: value => /^https?:\/\//.test(value) && URL.canParse(value),
  form: 'an address that begins with https://',
}
const fingerprints: Rule = {
  fits: value =>
    value.split(',').every(part => /^\s*(([\da-f]{2}:){31}[\da-f]{2})?\s*$/i.test(part)),
  form: 'SHA-256 fingerprints such as AB:CD:…, with commas between',
}

const rules: Readonly<Record<string, Rule>> = {
  HOST: anything,
  PORT: {
    fits: value => /^\d+$/.test(value) && Number(value) < 65_536,
    form: 'a number below 65536',
    isVital: true,
  },
  DATA_FILE: anything,
  DATABASE_URL: {
    // The user's name may stand before an empty host, if a socket is given.
    fits: value => /^postgres(ql)?:/.test(value) && URL.canParse(value.replace('@/', '@socket/')),
    form:
      'an address such as postgresql://name:password@host/study, with characters such as / and # in the ' +
      'password as %2F and %23. For an SQLite file, set DATA_FILE',
    isVital: true,
  },
  UPLOAD_FOLDER: anything,
  TRANSLATION_URL: address,
  TRANSLATION_KEY: anything,
  PICTURES_URL: address,
  PICTURES_KEY: anything,
  PICTURES_ENGINE: anything,
  ADS_URL: address,
  SOCIAL_APP_ID: anything,
  SOCIAL_APP_SECRET: anything,
  SOCIAL_ADDRESS: address,
  SOCIAL_PAGE: address,
  ANDROID_CERTIFICATES: fingerprints,
  IOS_TEAM: anything,
  APP_VERSION: { fits: value => /^\d+(\.\d+)*$/.test(value), form: 'a version such as 1.2.0' },
  PUSH_KEY_FILE: anything,
  COUNTRY_HEADER: {
    fits: value => /^[\w-]+$/.test(value),
    form: 'the name of a header, such as CF-IPCountry',
  },
  QUIZLET_URL: address,
  QUIZLET_CLIENT: anything,
  QUIZLET_SECRET: anything,
  QUIZLET_SIGN_IN: address,
  COURSEHERO_URL: address,
  COURSEHERO_CLIENT: anything,
  COURSEHERO_SECRET: anything,
  COURSEHERO_SIGN_IN: address,
}

/** The setting without which the others that begin in the same way have no effect. */
const bases = ['TRANSLATION_URL', 'PICTURES_URL', 'QUIZLET_URL', 'COURSEHERO_URL', 'SOCIAL_APP_ID']

/**
 * Reads the settings from the environment. Empty ones count as missing. `warn` is told of those that have no effect,
 * since they are misspelt, wrong or incomplete.
 */
export function readSettings(variables: Variables, warn: (text: string) => void) {
  const settings: Record<string, string> = {}
  for (const [name, { fits, form, isVital }] of Object.entries(rules)) {
    const value = variables[name]?.trim()
    if (!value) continue
    const isRight = fits(value)
    if (!isRight && isVital) throw new SettingsError(`${name} must be ${form}.`)
    if (isRight) settings[name] = value
    else warn(`${name} has no effect. It must be ${form}.`)
  }
  for (const name of Object.keys(settings)) {
    const base = bases.find(base => name.split('_', 1)[0] === base.split('_', 1)[0])
    if (base && !settings[base]) warn(`${name} has no effect without ${base}.`)
  }
  if (settings.SOCIAL_APP_ID && !settings.SOCIAL_APP_SECRET) {
    warn('SOCIAL_APP_ID has no effect without SOCIAL_APP_SECRET.')
  }
  for (const name of Object.keys(variables)) {
    const meant = rules[name] ? undefined : similarSetting(name)
    if (meant && !variables[meant]) warn(`There is no setting ${name}. ${meant} may be meant.`)
  }
  return settings
}

/** Others use the environment too, so most of its names are not misspelt. */
const similarSetting = (name: string) =>
  Object.keys(rules).find(
    setting => differences(name.toUpperCase(), setting) <= Math.floor(setting.length / 5),
  )

/** How many letters have to be added, removed or replaced to get the other word. */
function differences(word: string, other: string) {
  let row = Array.from({ length: other.length + 1 }, (_, index) => index)
  for (const [index, letter] of [...word].entries()) {
    const next = [index + 1]
    for (const [at, otherLetter] of [...other].entries()) {
      const replaced = row[at]! + (letter === otherLetter ? 0 : 1)
      next.push(Math.min(replaced, row[at + 1]! + 1, next[at]! + 1))
    }
    row = next
  }
  return row.at(-1)!
}
