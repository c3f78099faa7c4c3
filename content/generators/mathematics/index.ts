/*
 * Looks a topic's slug up in a table of generator functions and turns the tasks which that
 * generator returns, level by level, into questions.
 */
import type { Question } from '../../questions/question'
import { derivatives, linearEquations, logarithms, quadraticEquations, sequences } from './algebra'
import {
  fractionProducts,
  fractionSums,
  operations,
  percentages,
  powers,
  roots,
  signedNumbers,
} from './numbers'
import { areas, averages, chances, rightTriangles } from './shapes'
import { type Levels, toQuestions } from './tasks'

const topics: Record<string, () => Levels> = {
  operations,
  'signed-numbers': signedNumbers,
  powers,
  roots,
  percentages,
  'fraction-sums': fractionSums,
  'fraction-products': fractionProducts,
  'linear-equations': linearEquations,
  'quadratic-equations': quadraticEquations,
  sequences,
  averages,
  derivatives,
  logarithms,
  'right-triangles': rightTriangles,
  areas,
  chances,
}

export const mathematics = (topic: string): Question[] => {
  const levels = topics[topic]
  // Only the requested generator runs, anew on each call. An unlisted slug such as `cubes` gives
  // an empty list, not an error.
  return levels ? toQuestions(levels()) : []
}
