const shortest = 60

/** Tells where a finger wipes across: `swipe.begin` at the touch's start, and at its end `swipe.end`. */
export class Swipe {
  private start?: { x: number; y: number }

  begin({ touches }: TouchEvent) {
    const { clientX: x, clientY: y } = touches[0]!
    this.start = { x, y }
  }

  /** 1 leads on, -1 back, and 0 was none. */
  end({ changedTouches }: TouchEvent) {
    const { clientX, clientY } = changedTouches[0]!
    const x = clientX - (this.start?.x ?? clientX)
    const y = clientY - (this.start?.y ?? clientY)
    if (Math.abs(x) <= shortest || Math.abs(x) <= Math.abs(y)) return 0
    return x < 0 ? 1 : -1
  }
}
