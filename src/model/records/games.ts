import type { CardProgress } from './cards'
import { any, flag, id, int, list, plainId, ref, text } from './fields'
import { type RecordOf, record } from './record'
import type { CardStatistic } from './statistics'

/** One side of a card as a game shows it. */
export const Face = record('com.tavrin.shared.Face', 409780745, {
  cardId: plainId(),
  /** 0 front, 1 back. */
  side: int(),
  gameType: int(),
  gameWithSound: int(1),
  spareFlag: int(1),
  hint: text(),
  image: text(),
  /** The sound is a text to speak, which the game looks up no file for. */
  soundOff: flag(),
  languageId: int(16),
  typeOfWord: text(),
  sound: text(),
  text: text(),
  extraText: text(),
})
export interface Face extends RecordOf<typeof Face> {}

export const QuizGameObject = record(
  'com.tavrin.client.activities.game.quiz.QuizGameObject',
  1589421978,
  {
    /** Choices with the question's card id are right. */
    choices: list(ref<Face>('Face')),
    box: int(),
    /** 0 not answered, 1 wrong, from 2 on right that many times less one. */
    answerState: int(),
    otherCardIds: list(id),
    cardStatistic: ref<CardStatistic>('CardStatistic'),
    parentId: plainId(),
    points: int(),
    database: int(),
    gameType: int(3),
    /** -100 reading, -200 listening, -400 writing. */
    statisticKey: int(),
    cardId: plainId(),
    missed: int(),
    questionIndex: int(),
    ready: flag(),
    isNew: flag(),
    difficulty: int(),
    choicesTapped: int(),
    answersNeeded: int(),
    historyTopicId: plainId(),
    progress: ref<CardProgress>('CardProgress'),
    question: ref<Face>('Face'),
    newCardObjects: list(any),
    pictureStyle: text('max-height: 20%; max-width: 20%;'),
    topicId: plainId(),
    title: text(),
  },
)
export interface QuizGameObject extends RecordOf<typeof QuizGameObject> {}

export const TrueFalseGameObject = record(
  'com.tavrin.client.activities.game.truefalse.TrueFalseGameObject',
  2619604288,
  {
    shownAnswer: ref<Face>('Face'),
    box: int(),
    answerState: int(),
    otherCardIds: list(id),
    cardStatistic: ref<CardStatistic>('CardStatistic'),
    parentId: plainId(),
    points: int(),
    database: int(),
    statisticKey: int(),
    gameType: int(17),
    cardId: plainId(),
    missed: int(),
    questionIndex: int(),
    ready: flag(),
    ownAnswer: ref<Face>('Face'),
    difficulty: int(),
    historyTopicId: plainId(),
    progress: ref<CardProgress>('CardProgress'),
    question: ref<Face>('Face'),
    pairedQuestion: ref<Face>('Face'),
    newCardObjects: list(any),
    pictureStyle: text('max-height: 30%; max-width: 30%; margin: 0px auto;display:block'),
    topicId: plainId(),
    title: text(),
  },
)
export interface TrueFalseGameObject extends RecordOf<typeof TrueFalseGameObject> {}

export const MatchingGameObject = record(
  'com.tavrin.client.activities.game.matching.MatchingGameObject',
  2528569323,
  {
    answerState: int(),
    otherCardIds: list(id),
    parentId: plainId(),
    points: int(),
    database: int(),
    gameType: int(6),
    statisticKey: int(),
    cardId: plainId(),
    missed: int(),
    questionIndex: int(),
    unused11: flag(true),
    /** Two a card: its answer, then its question. */
    tiles: list(ref<Face>('Face')),
    historyTopicId: plainId(),
    newCardObjects: list(any),
    topicId: plainId(),
    title: text(),
  },
)
export interface MatchingGameObject extends RecordOf<typeof MatchingGameObject> {}

/** A question that can travel inside a challenge. */
export type GameObject = QuizGameObject | TrueFalseGameObject | MatchingGameObject
