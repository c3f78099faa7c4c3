import { kinds, type Question } from '../../../shared/questions/kinds/kinds'
import type { QuestionElement } from '../parts/question-element'

type View = new () => QuestionElement<Question>
type KindName = Question['kind']
/** Some kinds are answered in two ways, each with an element of its own. */
type ViewName = KindName | 'tiles'

const viewOf = (question: Question): ViewName =>
  question.kind === 'spelling' && question.letters ? 'tiles' : question.kind

/** Loads the element that shows such questions. */
const loaders: Readonly<Record<ViewName, () => Promise<View>>> = {
  choice: async () => (await import('./choice/choice-question')).ChoiceQuestionView,
  flip: async () => (await import('./flip/flip-question')).FlipQuestionView,
  matching: async () => (await import('./matching/matching-question')).MatchingQuestionView,
  order: async () => (await import('./order/order-question')).OrderQuestionView,
  passage: async () => (await import('./passage/passage-question')).PassageQuestionView,
  speaking: async () => (await import('./speaking/speaking-question')).SpeakingQuestionView,
  spelling: async () => (await import('./spelling/typed-question')).TypedQuestionView,
  statement: async () => (await import('./statement/statement-question')).StatementQuestionView,
  tiles: async () => (await import('./spelling/tiles-question')).TilesQuestionView,
  writing: async () => (await import('./writing/writing-question')).WritingQuestionView,
}

const loaded = new Map<ViewName, View>()

async function load(names: Iterable<ViewName>) {
  await Promise.all(
    [...new Set(names)].map(async name => {
      if (!loaded.has(name)) loaded.set(name, await loaders[name]())
    }),
  )
}

/** Loads the elements for these questions in advance, so that each question appears without delay. */
export const loadViews = (questions: readonly Question[]) => load(questions.map(viewOf))

/** Loads the elements for new cards, with which most learners begin. */
export const loadFirstViews = () =>
  load((Object.keys(kinds) as KindName[]).filter(name => kinds[name].mix?.levels.includes(1)))

/** Makes the element for a question whose view was loaded. */
export const makeView = (question: Question) => new (loaded.get(viewOf(question))!)()
