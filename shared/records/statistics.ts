import { id, int, list, map, maybeText, maybeTime, publishedAs, text, time } from './fields'
import { type RecordOf, record } from './record'

/** The number of due and reviewed cards on a day. */
export const CardDaily = record('com.tavrin.shared.model.CardDaily', 1392330241, {
  appId: id('-1'),
  cardNums: int(),
  cardNumsStudied: int(),
  /** The midnight at the start of the day. */
  date: time(),
  id: maybeText(),
  lastUpdate: time(),
  monthQueryValue: publishedAs('monthQuerryValue', text()),
  /** 1 once the day's reviews were opened; 2 if they can't be. */
  status: int(),
  userId: text(),
})
export interface CardDaily extends RecordOf<typeof CardDaily> {}

/** The answers of all learners to one card. */
export const CardStatistic = record('com.tavrin.shared.model.CardStatistic', 3363139341, {
  appId: id('-1'),
  corrects: int(),
  database: int(),
  id: id(),
  incorrects: int(),
  lastUpdate: time(),
  level: int(),
  topicId: id('-1'),
})
export interface CardStatistic extends RecordOf<typeof CardStatistic> {}

/** One learner's answers in one topic. */
export const CardUserStatistic = record('com.tavrin.shared.model.CardUserStatistic', 15193465, {
  answerNum: int(),
  appId: id(),
  /** The ids of cards whose last answer was right, by the code of their database. */
  correctIds: map(text, list(id)),
  /** The map above as text, for JSON and tables. */
  correctIdsValues: maybeText(undefined, { textOf: 'correctIds' }),
  correctNum: int(),
  id: maybeText(),
  incorrectIds: map(text, list(id)),
  incorrectIdsValues: maybeText(undefined, { textOf: 'incorrectIds' }),
  incorrectNum: int(),
  lastUpdate: time(),
  topicId: id(),
  userId: maybeText(),
})
export interface CardUserStatistic extends RecordOf<typeof CardUserStatistic> {}

/** The learner's exam score. */
export const ScoreData = record('com.tavrin.shared.model.ScoreData', 2989923337, {
  appId: id(),
  id: maybeText(),
  lastUpdate: time(),
  listeningCorrect: int(),
  readingCorrect: int(),
  score: int(),
  userId: maybeText(),
})
export interface ScoreData extends RecordOf<typeof ScoreData> {}

/** The last answers to a test. */
export const ScoreHistory = record('com.tavrin.shared.model.ScoreHistory', 999897391, {
  /** Two digits per answer: listening (1) or reading (0), then right (1) or wrong (0). */
  answerHistories: list(text),
  appId: id(),
  id: maybeText(),
  lastUpdate: time(),
  listeningCorrect: int(),
  parentId: id(),
  readingCorrect: int(),
  topicId: id(),
  totalAnswer: int(),
  userId: maybeText(),
})
export interface ScoreHistory extends RecordOf<typeof ScoreHistory> {}

export const Note = record('com.tavrin.shared.model.Note', 628636156, {
  appId: id('-1'),
  cardId: id('-1'),
  database: int(),
  id: id(),
  lastUpdate: maybeTime(-1),
  noteColor: text(),
  noteContent: text(),
  userId: text(),
})
export interface Note extends RecordOf<typeof Note> {}
