import type { QuestionView } from './question'

/** The learner's scale of 2 is this many rem. */
const remOfScale = 0.85
const smallestScale = 1.2
const step = 0.1

/**
 * Gives the text of a question the learner's size, or the largest below it that needs no scrolling.
 * What the box holds beside the question, as what is told after an answer, doesn't count.
 */
export async function fitText(box: HTMLElement, question: QuestionView, scale: number) {
  setSize(box, scale)
  await question.updateComplete
  if (question.scrolls) return
  for (let size = scale; size > smallestScale && isBelow(box, question); ) {
    size -= step
    setSize(box, size)
  }
}

const isBelow = (box: HTMLElement, question: HTMLElement) =>
  question.lastElementChild!.getBoundingClientRect().bottom + box.scrollTop >
  box.getBoundingClientRect().bottom

const setSize = (box: HTMLElement, scale: number) =>
  box.style.setProperty('--question-size', `${scale * remOfScale}rem`)
