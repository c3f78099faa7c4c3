import { network } from '../../device/network'

const firstPauseMs = 2000
const longestPauseMs = 60_000

/**
 * Repeats work that has failed, after longer and longer pauses, although nothing tells that the service
 * can be reached again: perhaps only a single request was lost.
 */
export class Retry {
  private pauseMs = firstPauseMs
  private timer?: ReturnType<typeof setTimeout>

  constructor(
    private readonly work: () => unknown,
    private readonly signal: AbortSignal,
  ) {}

  /** Plans the next try. Without a network there is none: `OnlineAgainEvent` says when it is back. */
  planAfterFailure() {
    if (this.timer || this.signal.aborted || !network.isOnline) return
    this.timer = setTimeout(
      () => {
        this.timer = undefined
        if (!this.signal.aborted) this.work()
      },
      this.pauseMs * (0.5 + Math.random()),
    )
    this.pauseMs = Math.min(this.pauseMs * 2, longestPauseMs)
  }

  /** After a success, the next pause is short again. */
  startAnew() {
    this.pauseMs = firstPauseMs
  }
}
