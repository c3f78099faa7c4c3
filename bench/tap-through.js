// Taps the main button of the home screen as soon as it is visible, and records when the first question
// appears.
{
  const inside = (...path) =>
    path.reduce((root, name) => (root?.shadowRoot ?? root)?.querySelector(name), document)
  let hasTapped = false
  const look = () => {
    const next = inside('app-home', 'app-next-step', '.big')
    // Works for all kinds of questions: waits until the question's element has content.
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
