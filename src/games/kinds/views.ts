import { kinds, type Question } from '../../../shared/questions/kinds/kinds'
import type { QuestionElement } from '../parts/question-element'

type View = new () => QuestionElement<Question>
type KindName = Question['kind']

/** Loads the element that shows questions of a kind. */
const loaders: Readonly<Record<KindName, () => Promise<View>>> = {
  choice: async () => (await import('./choice/choice-question')).ChoiceQuestionView,
  flip: async () => (await import('./flip/flip-question')).FlipQuestionView,
  matching: async () => (await import('./matching/matching-question')).MatchingQuestionView,
  order: async () => (await import('./order/order-question')).OrderQuestionView,
  passage: async () => (await import('./passage/passage-question')).PassageQuestionView,
  speaking: async () => (await import('./speaking/speaking-question')).SpeakingQuestionView,
  spelling: async () => (await import('./spelling/spelling-question')).SpellingQuestionView,
  statement: async () => (await import('./statement/statement-question')).StatementQuestionView,
  writing: async () => (await import('./writing/writing-question')).WritingQuestionView,
}

const loaded = new Map<KindName, View>()

async function load(names: Iterable<KindName>) {
  await Promise.all(
    [...new Set(names)].map(async name => {
      if (!loaded.has(name)) loaded.set(name, await loaders[name]())
    }),
  )
}

/** Loads the elements for these questions in advance, so that each question appears without delay. */
export const loadViews = (questions: readonly Question[]) => load(questions.map(({ kind }) => kind))

/** Loads the elements for new cards, with which most learners begin. */
export const loadFirstViews = () =>
  load((Object.keys(loaders) as KindName[]).filter(name => kinds[name].mix?.levels.includes(1)))

/** Makes the element for a question whose view was loaded. */
export const makeView = ({ kind }: Question) => new (loaded.get(kind)!)()
