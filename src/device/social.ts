import { askElsewhere, wayBack } from './elsewhere'

interface Status {
  status?: string
  authResponse?: { accessToken?: string }
}
type StatusHandler = (status: Status) => void

/** The plug-in for the network's own sign-in, if the phone app includes it. */
interface Plugin {
  login(rights: string[], onAnswer: StatusHandler, onError: (error: unknown) => void): void
  getLoginStatus(onAnswer: StatusHandler, onError: (error: unknown) => void): void
}

const plugin = () => (globalThis as { facebookConnectPlugin?: Plugin }).facebookConnectPlugin

/** The token that the service uses to verify the user with the network. It isn't stored. */
const tokenOf = ({ status, authResponse }: Status) =>
  status?.toLowerCase() === 'connected' ? authResponse?.accessToken : undefined

export const social = {
  /** Lets the user sign in to the network. Returns nothing if they cancel. */
  async login(page: string, signal: AbortSignal): Promise<string | undefined> {
    const shell = plugin()
    if (shell) {
      return new Promise((resolve, reject) =>
        shell.login(['email'], status => resolve(tokenOf(status)), reject),
      )
    }
    const address = new URL(page)
    address.searchParams.set('redirect_uri', wayBack())
    const answer = await askElsewhere(address.href, signal)
    return answer?.get('access_token') || undefined
  },

  /** The token of the user who is signed in to the network on this phone. */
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
