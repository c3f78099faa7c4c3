import type { LitElement } from 'lit'

/** The learner's scale of 2 is this many rem. */
const remOfScale = 0.85
const smallestScale = 1.2
const step = 0.1

/** Gives the text of a question the learner's size, or the largest below it that needs no scrolling. */
export async function fitText(box: HTMLElement, question: LitElement, scale: number) {
  setSize(box, scale)
  await question.updateComplete
  for (let size = scale; size > smallestScale && box.scrollHeight > box.clientHeight; ) {
    size -= step
    setSize(box, size)
  }
}

const setSize = (box: HTMLElement, scale: number) =>
  box.style.setProperty('--question-size', `${scale * remOfScale}rem`)
