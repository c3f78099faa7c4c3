/*
 * Picks the element for a question by its `kind` and hands it the question and what is shown of
 * it.
 */
import { html, type TemplateResult } from 'lit'
import './choice/choice-question'
import type { Question } from './engine/questions'
import './flip/flip-question'

interface Shown {
  picked: readonly number[]
  answered: boolean
}

/**
 * Asks for an entry for each kind, so a new kind without a view doesn't compile.
 */
type Views = { [K in Question['kind']]: (question: Question, shown: Shown) => TemplateResult }

/** The element that shows each kind of question. */
const views: Views = {
  choice: (question, { picked, answered }) =>
    html`<app-choice-question .question=${question} .picked=${picked} ?answered=${answered}></app-choice-question>`,
  flip: (question, { answered }) =>
    html`<app-flip-question .question=${question} ?answered=${answered}></app-flip-question>`,
}

export const showQuestion = (question: Question, shown: Shown) =>
  views[question.kind](question, shown)
