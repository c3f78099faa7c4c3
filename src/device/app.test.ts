/*
 * Checks that `app.onLink` passes on a launch link once, but passes it on again when an event
 * reports it. Calling it twice over the same storage imitates a page reload.
 */
import { expect, test, vi } from 'vitest'
import { app } from './app'

const shell = vi.hoisted(() => ({ hear: (_event: { url: string }) => {}, launchUrl: '' }))

vi.mock('./platform', () => ({ isPhoneApp: () => true, platform: () => 'ios' }))
vi.mock('@capacitor/app', () => ({
  App: {
    addListener: async (_name: string, listener: typeof shell.hear) => {
      // Keeps only the latest listener, as after a reload, so one event adds one entry.
      shell.hear = listener
    },
    getLaunchUrl: async () => ({ url: shell.launchUrl }),
  },
}))

test('a link opens once, although the phone reports it again, and again when it is tapped again', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
  const link = 'https://study.example.org/?question12database1gametype3'
  shell.launchUrl = link
  const opened: string[] = []
  const startPage = () => app.onLink(url => opened.push(url))

  await startPage()
  expect(opened).toEqual([link])
  // The first start marked the link in `sessionStorage`, so this one skips it.
  await startPage()
  expect(opened).toEqual([link])
  shell.hear({ url: link })
  expect(opened).toEqual([link, link])
})
