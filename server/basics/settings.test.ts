import { expect, test } from 'vitest'
import { readSettings } from './settings'

function read(variables: Readonly<Record<string, string | undefined>>) {
  const warnings: string[] = []
  return { settings: readSettings(variables, text => warnings.push(text)), warnings }
}

test('settings are told apart from what else is in the environment', () => {
  const mine = { PORT: '8081', DATABASE_URL: 'postgresql:///study?host=/var/run/postgresql' }
  const others = { HOME: '/root', EDITOR: 'vi', LOGNAME: 'ann', API_URL: 'https://x.org', HOST: '' }
  expect(read({ ...mine, ...others })).toEqual({ settings: mine, warnings: [] })
})

test.each([
  { PORT: '80a' },
  { PORT: '70000' },
  { DATABASE_URL: 'data/study.sqlite' },
  { DATABASE_URL: 'mysql://localhost/study' },
  { DATABASE_URL: 'postgresql://study:pass/word@localhost/study' },
])('the service does not start with %o', variables => {
  expect(() => read(variables)).toThrow(`${Object.keys(variables)[0]} must be`)
})

test.each([
  [{ DATABSE_URL: 'postgresql:///study' }, 'There is no setting DATABSE_URL. DATABASE_URL may'],
  [{ data_file: 'x.sqlite' }, 'There is no setting data_file. DATA_FILE may'],
  [{ TRANSLATION_URL: 'translate.example.org' }, 'TRANSLATION_URL has no effect. It must be an'],
  [{ ANDROID_CERTIFICATES: 'AB:CD' }, 'ANDROID_CERTIFICATES has no effect. It must be SHA-256'],
  [{ PICTURES_KEY: 'x' }, 'PICTURES_KEY has no effect without PICTURES_URL'],
  [{ SOCIAL_APP_ID: '1' }, 'SOCIAL_APP_ID has no effect without SOCIAL_APP_SECRET'],
])('whoever runs the service is told why %o has no effect', (variables, warning) => {
  expect(read(variables).warnings).toEqual([expect.stringContaining(warning)])
})
