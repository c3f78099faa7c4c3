/** The files of the databases, which only one window can have open. */
export interface SharedFiles {
  /** Fails with a `NoModificationAllowedError` while another window has them. */
  open(): Promise<void>
  close(): void
}

/**
 * The learner uses another window now; a window that has the files doesn't answer; or this window can use them again.
 */
export type SharingNews = 'elsewhere' | 'unanswered' | 'here'

/** How long a hidden window keeps the files for what may follow. */
const idleMs = 200
const shortPauseMs = 50
const longPauseMs = 1000
/** With short pauses, these take more than five seconds. */
const mostTries = 100

const name = 'databases'

/**
 * Where the files and the learner are:
 *
 * | | files elsewhere | files here |
 * | --- | --- | --- |
 * | The learner uses this window. | `asking` for them | `used`: kept while idle |
 * | It is shown beside the one in use. | `beside`: takes what that leaves | `giving` them back after the present work |
 * | It is hidden. | `away` | `borrowed` until nothing more follows, or `parting` after the present work |
 */
type State = 'asking' | 'used' | 'beside' | 'giving' | 'away' | 'borrowed' | 'parting'

/** The window is shown or tapped, hidden, or its page left; another one in use asks; the files were opened or closed. */
type SharingEvent = 'shown' | 'hidden' | 'left' | 'asked' | 'opened' | 'closed'

/** What isn't here changes nothing. */
const transitions: Readonly<Record<State, Partial<Record<SharingEvent, State>>>> = {
  asking: { hidden: 'away', left: 'away', asked: 'beside', opened: 'used' },
  used: { hidden: 'borrowed', left: 'parting', asked: 'giving' },
  beside: { shown: 'asking', hidden: 'away', left: 'away', opened: 'used' },
  giving: { shown: 'used', hidden: 'parting', left: 'parting', closed: 'beside' },
  away: { shown: 'asking', opened: 'borrowed' },
  borrowed: { shown: 'used', left: 'parting', asked: 'parting', closed: 'away' },
  parting: { shown: 'used', closed: 'away' },
}

/**
 * Shares the files with the app's other windows. The one that was opened, shown or tapped last keeps them. The others
 * give them back once they are idle, hidden ones without being asked, since the browser may stop these at any moment.
 *
 * Nobody queues for the lock, since a window that was stopped meanwhile would still get it. If one is stopped just when
 * it gets the lock, others steal it after a while. That is safe, since the files can only be open once.
 */
export class Sharing {
  private state: State = 'away'
  /** Only with the first use of the files, since browsers that refuse to store anything refuse this, too. */
  private others?: BroadcastChannel
  /** How much is being done with the files. */
  private uses = 0
  private gaveWayAt = Number.NEGATIVE_INFINITY
  /** How often this window has asked for the files since the learner last wanted to use it. */
  private tries = 0
  private taking?: Promise<void>
  private idleTimer?: ReturnType<typeof setTimeout>
  private unlock = () => {}
  private endPause = () => {}

  constructor(
    private readonly files: SharedFiles,
    private readonly tell: (news: SharingNews) => void,
  ) {}

  /**
   * The learner sees this window or doesn't, or wants to use it in place of another one. With `isLeft`, the page is
   * being left. Safari keeps it for the way back, but stops it at once, and would also keep its files.
   */
  show(isVisible: boolean, isLeft = false) {
    this.gaveWayAt = Number.NEGATIVE_INFINITY
    this.tries = 0
    this.follow(isVisible ? 'shown' : isLeft ? 'left' : 'hidden')
    this.endPause()
  }

  /** Runs work with the files. It must not wait for the network, since other windows may wait for the files. */
  async use<T>(work: () => T | Promise<T>): Promise<T> {
    this.hold()
    try {
      await this.take()
      return await work()
    } finally {
      this.uses--
      this.giveBackSoon()
    }
  }

  /** Once the files are here, they stay until `release`. */
  hold() {
    this.uses++
  }

  /** Must begin a task of its own, as files are closed only then. */
  release() {
    this.uses--
    // The next work may already have been asked for, and after it yet another.
    if (this.state === 'giving' || this.state === 'parting') this.giveBack()
    this.giveBackSoon()
  }

  /** Makes all transitions, and does what the new state asks for. */
  private follow(event: SharingEvent) {
    const before = this.state
    const state = transitions[before][event] ?? before
    this.state = state
    if (event === 'asked' && (before === 'used' || before === 'asking')) this.tell('elsewhere')
    if (state === 'used') this.tell('here')
    // The next request tries again, and tells the page.
    else if (state === 'asking' || state === 'beside') this.take().catch(console.warn)
    else if (state === 'giving' || state === 'parting') this.giveBack()
    this.giveBackSoon()
  }

  /** Gives the files back soon if this window isn't in use, unless more follows. */
  private giveBackSoon() {
    clearTimeout(this.idleTimer)
    if (this.state !== 'used') this.idleTimer = setTimeout(() => this.giveBack(), idleMs)
  }

  private giveBack() {
    if (!transitions[this.state].closed || this.uses > 0) return
    try {
      this.files.close()
    } catch (error) {
      // They stay here, and the next try may succeed.
      return console.error(error)
    }
    this.taking = undefined
    this.unlock()
    this.follow('closed')
  }

  private take(): Promise<void> {
    this.taking ??= this.waitForFiles().catch(error => {
      this.taking = undefined
      throw error
    })
    return this.taking
  }

  private meetOthers() {
    const others = new BroadcastChannel(name)
    others.onmessage = () => {
      this.gaveWayAt = performance.now()
      this.follow('asked')
    }
    return others
  }

  private async waitForFiles() {
    this.others ??= this.meetOthers()
    if (performance.now() - this.gaveWayAt < longPauseMs) await this.pause(longPauseMs)
    this.tries = 0
    for (;;) {
      const hasLock = await this.lock(this.tries > mostTries)
      if (hasLock && (await this.openFiles())) break
      const isAsking = this.state === 'asking'
      if (isAsking) this.others.postMessage('in use')
      this.tries = isAsking ? this.tries + 1 : 0
      if (this.tries === mostTries) this.tell('unanswered')
      await this.pause(isAsking && this.tries < mostTries ? shortPauseMs : longPauseMs)
    }
    this.follow('opened')
  }

  /** After a page is closed, its files may stay locked longer than the lock itself, on a busy device for seconds. */
  private async openFiles() {
    try {
      await this.files.open()
      return true
    } catch (error) {
      this.unlock()
      if (!isLocked(error)) throw error
      return false
    }
  }

  private lock(steal: boolean) {
    return new Promise<boolean>(resolve => {
      const hold = (lock: Lock | null) => {
        resolve(lock !== null)
        return lock && new Promise<void>(unlock => (this.unlock = unlock))
      }
      // If the browser refuses locks, the files themselves tell whether they are in use.
      const options = steal ? { steal } : { ifAvailable: true }
      navigator.locks.request(name, options, hold).catch(() => resolve(true))
    })
  }

  /** Ends early when the learner comes back. */
  private pause(ms: number) {
    return new Promise<void>(resolve => {
      this.endPause = resolve
      setTimeout(resolve, ms)
    })
  }
}

/** Safari has a name of its own for it. */
const isLocked = (error: unknown) =>
  error instanceof DOMException &&
  ['NoModificationAllowedError', 'InvalidStateError'].includes(error.name)
