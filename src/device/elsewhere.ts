import { AppConstants } from '../../shared/basics/constants'
import { anyOf } from '../../shared/basics/signals'
import { newUuid } from '../../shared/basics/uuid'
import { isPhoneApp } from './platform'

const pauseMs = 300
/** The result may arrive shortly after the page was closed. */
const timeoutMs = 1500

type Answer = URLSearchParams | undefined

/** The page to which other services redirect. */
export const wayBack = () =>
  new URL('back.html', new URL(AppConstants.serviceBaseUrl, location.href)).href

/** Whether this link is a redirect from another service. */
export const isWayBack = (link: string) => /^[\w.]+:\/\/back\?/.test(link)

/**
 * Opens a page of another service, and returns the parameters of its redirect. Returns nothing if the
 * learner closes the page.
 */
export async function askElsewhere(address: string, signal: AbortSignal): Promise<Answer> {
  const state = `${isPhoneApp() ? 'phone' : 'page'}-${newUuid()}`
  const page = new URL(address)
  page.searchParams.set('state', state)
  const own = new AbortController()
  const done = anyOf(signal, own.signal)
  try {
    return await new Promise<Answer>((resolve, reject) => {
      // The random state prevents others from sending a false result.
      const hear = (text: string) => {
        const answer = new URLSearchParams(text)
        if (answer.get('state') === state) resolve(answer)
      }
      done.addEventListener('abort', () => resolve(undefined))
      const leave = () => setTimeout(resolve, timeoutMs)
      if (isPhoneApp()) openBrowser(page.href, hear, leave, done).catch(reject)
      else openWindow(page.href, hear, leave, done)
    })
  } finally {
    own.abort()
  }
}

type Open<T> = (
  address: string,
  hear: (text: string) => void,
  leave: () => void,
  done: AbortSignal,
) => T

const openWindow: Open<void> = (address, hear, leave, done) => {
  const channel = new BroadcastChannel('back')
  channel.onmessage = ({ data }: MessageEvent<string>) => hear(data)
  const page = open(address, '_blank', 'popup,width=480,height=720')
  // Some pages cut the connection to the window that opened them, and then seem to be closed. They still
  // have the focus.
  const timer = setInterval(() => {
    if (page && !(page.closed && document.hasFocus())) return
    clearInterval(timer)
    leave()
  }, pauseMs)
  done.addEventListener('abort', () => {
    clearInterval(timer)
    channel.close()
    page?.close()
  })
}

/** Uses the phone's browser, since people have their passwords there. */
const openBrowser: Open<Promise<void>> = async (address, hear, leave, done) => {
  const [{ App }, { Browser }] = await Promise.all([
    import('@capacitor/app'),
    import('@capacitor/browser'),
  ])
  const handles = await Promise.all([
    App.addListener('appUrlOpen', ({ url }) => {
      if (isWayBack(url)) hear(url.slice(url.indexOf('?') + 1))
    }),
    Browser.addListener('browserFinished', leave),
  ])
  done.addEventListener('abort', () => {
    for (const handle of handles) void handle.remove()
    // Android has no such method, but the app returns to the foreground by itself.
    Browser.close().catch(() => {})
  })
  if (!done.aborted) await Browser.open({ url: address })
}
