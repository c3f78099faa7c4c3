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
const restMs = 200
const shortPauseMs = 50
const longPauseMs = 1000
/** With short pauses, these take more than five seconds. */
const mostTries = 100

const name = 'databases'

/**
 * Shares the files with the app's other windows. The window that was opened, shown or tapped last keeps them, and the
 * others give them back as soon as they are idle. A hidden window does so by itself: the browser may stop it a moment
 * later, and then it could no longer be asked. It takes them again for a moment if it has something to do and nobody
 * else has them.
 *
 * Nobody waits in line for the lock, since a window that was stopped meanwhile would still get it. If one is stopped
 * just when it gets the lock, others take it away after a while. That is safe, since the files can only be open once.
 */
export class Sharing {
  /** Only with the first use of the files, since browsers that refuse to store anything refuse this, too. */
  private others?: BroadcastChannel
  private isVisible = false
  /** Whether this window keeps the files while it is idle. */
  private isInUse = false
  private isHere = false
  /** How much is being done with the files. */
  private uses = 0
  /** Whether the files must go as soon as they are idle, since another window waits or this one will be stopped. */
  private isAwaited = false
  private gaveWayAt = Number.NEGATIVE_INFINITY
  private taking?: Promise<void>
  private resting?: ReturnType<typeof setTimeout>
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
    this.isVisible = isVisible
    this.isInUse = isVisible
    this.isAwaited = isLeft || (this.isAwaited && !isVisible)
    this.gaveWayAt = Number.NEGATIVE_INFINITY
    this.endPause()
    if (isVisible) return void this.comeBack()
    if (isLeft) this.rest()
    this.restSoon()
  }

  /** Runs work with the files. It must not wait for the network, since other windows may wait for the files. */
  async use<T>(work: () => T | Promise<T>): Promise<T> {
    this.begin()
    try {
      await this.take()
      return await work()
    } finally {
      this.uses--
      this.restSoon()
    }
  }

  /** Once the files are here, they stay until `end`. */
  begin() {
    this.uses++
  }

  /** Must begin a task of its own, as files are closed only then. */
  end() {
    this.uses--
    // The next work may already have been asked for, and after it yet another.
    if (this.isAwaited) this.rest()
    this.restSoon()
  }

  /** Gives the files back soon if this window isn't in use, unless more follows. */
  private restSoon() {
    clearTimeout(this.resting)
    if (!this.isInUse) this.resting = setTimeout(() => this.rest(), restMs)
  }

  /** The learner has turned to another window, which asks again until it has the files. */
  private giveWay() {
    this.gaveWayAt = performance.now()
    if (this.isInUse) this.tell('elsewhere')
    this.isInUse = false
    this.isAwaited = true
    this.rest()
  }

  private rest() {
    if (!this.isHere || this.isInUse || this.uses > 0) return
    try {
      this.files.close()
    } catch (error) {
      // They stay here, and the next try may succeed.
      return console.error(error)
    }
    this.isHere = false
    this.isAwaited = false
    this.taking = undefined
    this.unlock()
    // Beside the other window, this one goes on by itself when that is hidden or closed.
    if (this.isVisible) void this.comeBack()
  }

  private async comeBack() {
    try {
      await this.take()
      this.isInUse = this.isVisible
      this.tell('here')
    } catch (error) {
      // The next request tries again, and tells the page.
      console.warn(error)
    }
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
    others.onmessage = () => this.giveWay()
    return others
  }

  private async waitForFiles() {
    this.others ??= this.meetOthers()
    if (performance.now() - this.gaveWayAt < longPauseMs) await this.pause(longPauseMs)
    for (let tries = 0; ; ) {
      const hasLock = await this.lock(tries > mostTries)
      if (hasLock && (await this.openFiles())) break
      if (this.isInUse) this.others.postMessage('in use')
      if (!hasLock) tries = this.isInUse ? tries + 1 : 0
      if (tries === mostTries) this.tell('unanswered')
      await this.pause(this.isInUse && tries < mostTries ? shortPauseMs : longPauseMs)
    }
    this.isHere = true
    this.isAwaited = false
    this.restSoon()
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
