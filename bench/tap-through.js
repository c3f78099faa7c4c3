// Taps what home offers first as soon as it can be seen, and notes when the first question is there.
{
  const inside = (...path) =>
    path.reduce((root, name) => (root?.shadowRoot ?? root)?.querySelector(name), document)
  let hasTapped = false
  const look = () => {
    const next = inside('app-home', 'app-next-step', '.topic')
    if (inside('app-game', 'app-choice-question', '.choices')) {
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
