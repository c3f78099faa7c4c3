// Measures the frames of a page: `longestFrame` is the longest so far, in milliseconds.
window.longestFrame = 0
let last = Number.POSITIVE_INFINITY
requestAnimationFrame(function measure(now) {
  window.longestFrame = Math.max(window.longestFrame, now - last)
  last = now
  requestAnimationFrame(measure)
})
