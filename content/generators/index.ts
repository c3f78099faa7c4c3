import type { Question } from '../questions/question'
import { chooseWrong } from '../questions/wrong-answers'
import { capitalCards, capitals, currencies, flags, neighbours } from './countries'
import { groups, periods, protons, symbolCards, symbols } from './elements'
import { mathematics } from './mathematics'

/** Their questions have more wrong answers than are shown, the best ones first. */
const generators: Record<string, (argument: string) => Question[]> = {
  capitals,
  'capital-cards': capitalCards,
  flags,
  currencies,
  neighbours,
  symbols,
  'symbol-cards': symbolCards,
  periods,
  groups,
  protons,
  mathematics,
}

/**
 * Generates the questions for a link such as `generated:capitals/Asia`. Returns undefined if the name
 * is unknown.
 */
export function generate(link: string): Question[] | undefined {
  const [name = '', argument = ''] = link.split('/')
  const questions = generators[name]?.(argument.replaceAll('_', ' '))
  return questions && chooseWrong(questions)
}
