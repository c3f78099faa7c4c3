import type { ReactiveController, ReactiveControllerHost } from 'lit'

/** A second answer within this time is ignored, since the tap was meant for the question before. */
export const shortestLookMs = 1000

let answeredAt = Number.NEGATIVE_INFINITY

/** Tells an element when its question can be answered, so that the buttons show that they wait. */
export class LookTime implements ReactiveController {
  isOver = true

  private timer?: ReturnType<typeof setTimeout>

  constructor(private readonly host: ReactiveControllerHost) {
    host.addController(this)
  }

  /** Call this after an answer that leads to the next question at once. */
  static begin() {
    answeredAt = Date.now()
  }

  hostConnected() {
    const left = answeredAt + shortestLookMs - Date.now()
    this.isOver = left <= 0 || left > shortestLookMs
    if (this.isOver) return
    this.timer = setTimeout(() => {
      this.isOver = true
      this.host.requestUpdate()
    }, left)
  }

  hostDisconnected() {
    clearTimeout(this.timer)
  }
}
