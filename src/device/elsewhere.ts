import { newUuid } from '../model/basics/uuid'
import { AppConstants } from '../model/edition'
import { isPhoneApp } from './platform'

const pauseMs = 300
/** An answer may come a little later than the sign that the page was closed. */
const patienceMs = 1500

type Answer = URLSearchParams | undefined

/** The page of ours that other services lead back to. */
export const wayBack = () =>
  new URL('back.html', new URL(AppConstants.serviceBaseUrl, location.href)).href

/** Whether another service led to the app by this link. */
export const isWayBack = (link: string) => /^[\w.]+:\/\/back\?/.test(link)

/**
 * Opens a page of another service beside the app, and returns what it led back with. Nothing when the
 * learner closes it before.
 */
export async function askElsewhere(address: string, signal: AbortSignal): Promise<Answer> {
  const state = `${isPhoneApp() ? 'phone' : 'page'}-${newUuid()}`
  const page = new URL(address)
  page.searchParams.set('state', state)
  const own = new AbortController()
  const done = AbortSignal.any([signal, own.signal])
  try {
    return await new Promise<Answer>((resolve, reject) => {
      // Whoever else leads back to the app can't bring in another answer.
      const hear = (text: string) => {
        const answer = new URLSearchParams(text)
        if (answer.get('state') === state) resolve(answer)
      }
      done.addEventListener('abort', () => resolve(undefined))
      const leave = () => setTimeout(resolve, patienceMs)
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
  // A page that cuts its ties to the app seems closed, but keeps the focus.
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

/** The phone's own browser, whose passwords people have at hand, shows the page over the app. */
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
    // Android has no such method: there, the app comes to the front by itself.
    Browser.close().catch(() => {})
  })
  if (!done.aborted) await Browser.open({ url: address })
}
