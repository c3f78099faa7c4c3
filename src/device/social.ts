import { newUuid } from '../model/basics/uuid'

interface Status {
  status?: string
  authResponse?: { accessToken?: string }
}
type StatusHandler = (status: Status) => void

/** What the phone's shell puts on the page where it has the network's own sign-in. */
interface Plugin {
  login(rights: string[], onAnswer: StatusHandler, onError: (error: unknown) => void): void
  getLoginStatus(onAnswer: StatusHandler, onError: (error: unknown) => void): void
}

const plugin = () => (globalThis as { facebookConnectPlugin?: Plugin }).facebookConnectPlugin

/** The token by which the service can ask the network who somebody is. It is kept nowhere. */
const tokenOf = ({ status, authResponse }: Status) =>
  status?.toLowerCase() === 'connected' ? authResponse?.accessToken : undefined

export const social = {
  /** Lets people sign in at the network. Ends without a token when they don't; in a browser maybe never. */
  login(page: string, signal: AbortSignal): Promise<string | undefined> {
    const shell = plugin()
    if (shell) {
      return new Promise((resolve, reject) =>
        shell.login(['email'], status => resolve(tokenOf(status)), reject),
      )
    }
    const state = newUuid()
    const address = new URL(page)
    address.searchParams.set('state', state)
    address.searchParams.set('redirect_uri', new URL('/social.html', location.href).href)
    open(address, 'social', 'popup,width=480,height=680')
    const channel = new BroadcastChannel('social')
    signal.addEventListener('abort', () => channel.close())
    return new Promise(resolve => {
      channel.onmessage = ({ data }: MessageEvent<{ state: string; token: string }>) => {
        // Whoever else opens that page can't bring in another token.
        if (data.state !== state) return
        channel.close()
        resolve(data.token || undefined)
      }
    })
  },

  /** The token of whoever is signed in to the network on this phone. */
  async token(): Promise<string | undefined> {
    const shell = plugin()
    return new Promise(resolve => {
      if (shell)
        shell.getLoginStatus(
          status => resolve(tokenOf(status)),
          () => resolve(undefined),
        )
      else resolve(undefined)
    })
  },
}
