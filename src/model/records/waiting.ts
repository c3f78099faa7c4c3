import { id, int, maybeText, text, time } from './fields'
import { deviceOnly, type RecordOf, record } from './record'

/** A change on this device that the service hasn't confirmed yet. It never leaves the device. */
export const Waiting = record('com.tavrin.shared.model.Waiting', deviceOnly, {
  id: maybeText(),
  /** The simple name of the changed record's type, and its key. */
  kind: text(),
  recordId: text(),
  userId: text(),
  /** What the record itself doesn't tell, as its subject writes it. */
  content: text(),
  /** The request that this was sent with, while its answer is missing. */
  request: text(),
  /** The record's `lastUpdate`. */
  time: time(),
})
export interface Waiting extends RecordOf<typeof Waiting> {}

/** A picture or recording that the service doesn't have yet. */
export const WaitingUpload = record('com.tavrin.shared.model.WaitingUpload', deviceOnly, {
  /** Its path below the service's address. */
  id: maybeText(),
  userId: text(),
  bucket: text(),
  /** The whole file as a data address. */
  content: text(),
  /** 1 when the service doesn’t want it, so that only this device has it. */
  isRefused: int(),
})
export interface WaitingUpload extends RecordOf<typeof WaitingUpload> {}

/** A text that this device keeps for itself. The browser may lose what lies elsewhere when it is killed. */
export const KeptText = record('com.tavrin.shared.model.Kept', deviceOnly, {
  id: maybeText(),
  content: text(),
})
export interface KeptText extends RecordOf<typeof KeptText> {}

/** An answer of a running game: a game that ended without a word is recorded from these at the next start. */
export const GivenAnswer = record('com.tavrin.shared.model.GivenAnswer', deviceOnly, {
  id: maybeText(),
  gameId: text(),
  userId: text(),
  appId: id(),
  /** Its place among the answers of the game. */
  position: int(),
  /** The answer as JSON, with the topics of the game. */
  content: text(),
})
export interface GivenAnswer extends RecordOf<typeof GivenAnswer> {}

/** Up to which mark of the service this device knows all of a learner's records of a kind. */
export const KnownMark = record('com.tavrin.shared.model.KnownMark', deviceOnly, {
  id: maybeText(),
  mark: time(),
})
export interface KnownMark extends RecordOf<typeof KnownMark> {}

/** How many questions the learner practised on a day, which nothing tells once they are practised again. */
export const PractisedDay = record('com.tavrin.shared.model.PractisedDay', deviceOnly, {
  id: maybeText(),
  userId: text(),
  appId: id(),
  /** Local midnight. */
  date: time(),
  questions: int(),
})
export interface PractisedDay extends RecordOf<typeof PractisedDay> {}
