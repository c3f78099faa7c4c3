import { wideUnder } from '../../widgets/layout/sideways'

/** Detects horizontal swipes. Call `begin` at touchstart and `end` at touchend. */
export class Swipe {
  private start?: { x: number; y: number }

  /** @param shortest the length of the shortest swipe in pixels */
  constructor(private readonly shortest = 60) {}

  /** Two fingers enlarge the page, one moves it then, or else what is too wide: these are no swipes. */
  begin(event: TouchEvent) {
    const [finger, second] = event.touches
    const isFree = !second && (visualViewport?.scale ?? 1) <= 1.01 && !wideUnder(event)
    this.start = finger && isFree ? { x: finger.clientX, y: finger.clientY } : undefined
  }

  /** Returns 1 for a swipe to the next item, -1 for the previous one, and 0 for no swipe. */
  end({ changedTouches }: TouchEvent) {
    const { clientX, clientY } = changedTouches[0]!
    const x = clientX - (this.start?.x ?? clientX)
    const y = clientY - (this.start?.y ?? clientY)
    if (Math.abs(x) <= this.shortest || Math.abs(x) <= Math.abs(y)) return 0
    return x < 0 ? 1 : -1
  }
}
