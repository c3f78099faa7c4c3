import type { QuestionView } from './question-view'

/** The size in rem for each step of the learner's text scale. */
const remOfScale = 0.85
const smallestScale = 1.2
/** The text only becomes smaller than this if it would be covered otherwise. */
const readableScale = 1.5
const step = 0.1

/**
 * Sets the question's text to the learner's size, or to the largest smaller one at which the question
 * leaves one of these heights free, in pixels; the first one if possible. Other content of the box isn't
 * counted.
 */
export async function fitText(
  box: HTMLElement,
  question: QuestionView,
  scale: number,
  rooms: readonly number[],
) {
  setSize(box, scale)
  await question.updateComplete
  if (question.scrolls) return
  // On a wide screen, the box is only as high as its content.
  const { host } = box.getRootNode() as ShadowRoot
  const end = host.getBoundingClientRect().bottom - box.scrollTop
  const leaves = (room: number, size: number) => {
    setSize(box, size)
    return bottomOf(question) <= end - room
  }
  for (const [index, room] of rooms.entries()) {
    const smallest = Math.min(scale, index === 0 ? readableScale : smallestScale)
    if (!leaves(room, smallest)) continue
    for (let size = scale; size > smallest && !leaves(room, size); ) size -= step
    return
  }
}

const bottomOf = (question: HTMLElement) =>
  question.lastElementChild!.getBoundingClientRect().bottom

const setSize = (box: HTMLElement, scale: number) =>
  box.style.setProperty('--question-size', `${scale * remOfScale}rem`)
