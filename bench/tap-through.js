// Taps what home offers first as soon as it can be seen, and notes when the first question is there.
{
  const inside = (...path) =>
    path.reduce((root, name) => (root?.shadowRoot ?? root)?.querySelector(name), document)
  let hasTapped = false
  const look = () => {
    const next = inside('app-home', 'app-next-step', '.big')
    // Whatever its kind: it is there once its own element has drawn something.
    if (inside('app-game', 'app-question', '*')?.shadowRoot?.childElementCount) {
      window.questionAt = performance.now()
      return
    }
    if (next && !hasTapped && !document.querySelector('#cover:not(.leaving)')) {
      hasTapped = true
      next.click()
    }
    requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}
