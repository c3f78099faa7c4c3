import type { QuestionView } from './question-view'

/** The size in rem for each step of the learner's text scale. */
const remOfScale = 0.85
const smallestScale = 1.2
/** The text only becomes smaller than this if it would be covered otherwise. */
const readableScale = 1.5
const step = 0.1

/**
 * Sets the question's text to the learner's size, or makes it smaller until the question ends above the first of
 * `ends`, in pixels from the top of the page. If that would make it too small to read well, the next of them counts.
 */
export async function fitText(
  screen: HTMLElement,
  question: QuestionView,
  scale: number,
  ends: readonly number[],
) {
  setSize(screen, scale)
  await question.updateComplete
  if (question.scrolls) return
  const fits = (end: number, size: number) => {
    setSize(screen, size)
    return question.lastElementChild!.getBoundingClientRect().bottom + screen.scrollTop <= end
  }
  for (const [index, end] of ends.entries()) {
    const smallest = Math.min(scale, index === 0 ? readableScale : smallestScale)
    // Most questions do at once, and each try takes time.
    if (fits(end, scale)) return
    if (!fits(end, smallest)) continue
    let size = scale
    do size = Math.max(size - step, smallest)
    while (size > smallest && !fits(end, size))
    setSize(screen, size)
    return
  }
}

const setSize = (screen: HTMLElement, scale: number) =>
  screen.style.setProperty('--question-size', `${scale * remOfScale}rem`)
