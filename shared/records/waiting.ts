import { flag, id, int, maybeText, text, time } from './fields'
import { deviceOnly, type RecordOf, record } from './record'

const change = {
  id: maybeText(),
  /** The type of the changed record; `recordId` is its key. */
  kind: text(),
  recordId: text(),
  userId: text(),
  /**
   * What the record itself doesn't tell, as listed in `src/data/sync/waiting-change.ts`. Other kinds of rows have a
   * session to log out or the bucket of an upload.
   */
  content: text(),
  /** The id of the request that contained this change. */
  request: text(),
  /** The record's `lastUpdate`. */
  time: time(),
}

/** A change that the service hasn't confirmed yet. It has a `request` while that is unanswered. */
export const Waiting = record('com.tavrin.shared.model.Waiting', deviceOnly, {
  ...change,
  /** 1 if the service has refused the change. A newer version of it may accept it. */
  isRefused: int(),
})
export interface Waiting extends RecordOf<typeof Waiting> {}

/**
 * A change that the service has confirmed, in case it is restored from a backup. Each request also has a row
 * whose id is the request's.
 */
export const Sent = record('com.tavrin.shared.model.Sent', deviceOnly, {
  ...change,
  sentAt: time(),
})
export interface Sent extends RecordOf<typeof Sent> {}

/** A picture or recording that isn't uploaded yet. */
export const WaitingUpload = record('com.tavrin.shared.model.WaitingUpload', deviceOnly, {
  /** The path of the file at the service, and the user's id: several may add the same file. */
  id: maybeText(),
  userId: text(),
  bucket: text(),
  /** The complete file as a data address. */
  content: text(),
  /** 1 if the service has refused the file, so that it exists only on this device. */
  isRefused: int(),
})
export interface WaitingUpload extends RecordOf<typeof WaitingUpload> {}

/**
 * A text stored on this device. Unlike the browser's other storage, this isn't lost when the browser
 * is killed.
 */
export const KeptText = record('com.tavrin.shared.model.Kept', deviceOnly, {
  id: maybeText(),
  content: text(),
})
export interface KeptText extends RecordOf<typeof KeptText> {}

/**
 * An answer in a running game. If the app is closed, the game is saved from these answers at the next
 * start.
 */
export const GivenAnswer = record('com.tavrin.shared.model.GivenAnswer', deviceOnly, {
  id: maybeText(),
  gameId: text(),
  userId: text(),
  appId: id(),
  /** The position of the answer in the game. */
  position: int(),
  /** The answer as JSON, with the topics of the game. */
  content: text(),
})
export interface GivenAnswer extends RecordOf<typeof GivenAnswer> {}

/** The last mark up to which this device has all of a learner's records of a type. */
export const KnownMark = record('com.tavrin.shared.model.KnownMark', deviceOnly, {
  id: maybeText(),
  /** Whether the first synchronisation has fetched only a part of the rows. */
  isPart: flag(),
  mark: time(),
  /** The latest start of the service by then; empty before the learner's first change. */
  start: text(),
})
export interface KnownMark extends RecordOf<typeof KnownMark> {}
