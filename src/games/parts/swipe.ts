/** Detects horizontal swipes. Call `begin` at touchstart and `end` at touchend. */
export class Swipe {
  private start?: { x: number; y: number }

  /** @param shortest the length of the shortest swipe in pixels */
  constructor(private readonly shortest = 60) {}

  begin({ touches }: TouchEvent) {
    const { clientX: x, clientY: y } = touches[0]!
    this.start = { x, y }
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
