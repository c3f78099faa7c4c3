/*
 * Shows the age of a time and renews it through a chain of single timeouts, in which each showing
 * plans the next. The chain ends when the age passes a day and a minute, or when the element
 * leaves the page; coming back shows the present age at once and starts it again.
 */
import { AsyncDirective, directive } from 'lit/async-directive.js'
import { dayMs } from '../../shared/basics/day'
import { timeAgoLong } from '../core/time-ago'

const minuteMs = 60_000
const firstMinuteStepMs = 10_000
/** Older times are dates, which stay as they are. */
const changingMs = dayMs + minuteMs

/** How long ago something happened, which goes on while it shows: `<small>${ago(time)}</small>`. */
class Ago extends AsyncDirective {
  private time = 0
  private format = timeAgoLong
  private timer?: ReturnType<typeof setTimeout>

  override render(time: number, format = timeAgoLong) {
    this.time = time
    this.format = format
    this.plan()
    return format(time)
  }

  private plan() {
    clearTimeout(this.timer)
    const age = Date.now() - this.time
    // Lit can render while disconnected; a timer started then would have no coming `disconnected`
    // call to clear it.
    if (!this.isConnected || age > changingMs) return
    // An age of 59 seconds is renewed after 10 seconds, one of 61 seconds after a minute.
    this.timer = setTimeout(() => this.show(), age < minuteMs ? firstMinuteStepMs : minuteMs)
  }

  private show() {
    this.setValue(this.format(this.time))
    this.plan()
  }

  protected override disconnected() {
    clearTimeout(this.timer)
  }

  protected override reconnected() {
    this.show()
  }
}

export const ago = directive(Ago)
