import type { ChoiceQuestion } from '../../../../shared/questions/kinds/choice'

/**
 * In some questions, the answers are only heard, and the choices are their letters. Returns what is said
 * for each letter, and the rest of the text; nothing if this isn't such a question.
 */
export function spokenAnswers({ choices, front }: ChoiceQuestion) {
  if (!front.isHeard) return undefined
  const lines = front.text.split('<br>')
  const places = choices.map(({ text }) => lines.findIndex(line => line.startsWith(`${text}. `)))
  if (places.includes(-1)) return undefined
  return {
    question: lines.filter((_, place) => !places.includes(place)).join('<br>'),
    answers: places.map((place, index) => lines[place]!.slice(choices[index]!.text.length + 2)),
  }
}
