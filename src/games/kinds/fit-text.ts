import type { QuestionView } from './question-view'

/** The size in rem for each step of the learner's text scale. */
const remOfScale = 0.85
const smallestScale = 1.2
const step = 0.1

/**
 * Sets the question's text to the learner's size, or to the largest smaller one that fits without
 * scrolling. Other content of the box isn't counted. `covered` is the height in pixels to leave free.
 */
export async function fitText(
  box: HTMLElement,
  question: QuestionView,
  scale: number,
  covered: number,
) {
  setSize(box, scale)
  await question.updateComplete
  if (question.scrolls) return
  for (let size = scale; size > smallestScale && isBelow(box, question, covered); ) {
    size -= step
    setSize(box, size)
  }
}

const isBelow = (box: HTMLElement, question: HTMLElement, covered: number) =>
  question.lastElementChild!.getBoundingClientRect().bottom + box.scrollTop >
  box.getBoundingClientRect().bottom - covered

const setSize = (box: HTMLElement, scale: number) =>
  box.style.setProperty('--question-size', `${scale * remOfScale}rem`)
