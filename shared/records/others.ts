import {
  any,
  double,
  id,
  int,
  list,
  maybeInt,
  maybeText,
  plainId,
  text,
  time,
  wireOnly,
} from './fields'
import { type RecordOf, record } from './record'

/** An error returned by the service. */
export const ServerException = record('com.tavrin.shared.ServerException', 3230850702, {
  code: int(),
  message: maybeText(),
})
export interface ServerException extends RecordOf<typeof ServerException> {}

/** A page of results and the cursor of the next one. */
export const CursorResults = record(
  'com.tavrin.shared.model.CursorResults',
  2109417602,
  {
    cursor: maybeText(),
    results: list(any),
  },
  {
    later: {
      /** With the first page of notices: how many the learner hasn't seen, on whichever page. */
      unseen: maybeInt(),
    },
  },
)
export interface CursorResults extends RecordOf<typeof CursorResults> {}

/** The average rating of an item, such as a course. */
export const ItemInfo = record('com.tavrin.shared.model.ItemInfo', 2073676056, {
  unused01: int(),
  unused02: plainId(),
  id: id(),
  itemId: text(),
  lastUpdate: time(),
  ratingNum: int(),
  rating: double(),
})
export interface ItemInfo extends RecordOf<typeof ItemInfo> {}

/** One step of a guided tour. */
export const Tutorial = record('com.tavrin.shared.model.Tutorial', 3400448531, {
  background: maybeText(),
  borderRadius: maybeText(),
  id: maybeInt(),
  idTargetElement: maybeText(),
  index: int(),
  /** Key of the hint. */
  message: maybeText(),
  position: maybeText(),
  screen: maybeText(),
  unused09: wireOnly(text('system')),
  timeShow: int(),
  left: wireOnly(int()),
  top: wireOnly(int()),
  zoom: int(1),
})
export interface Tutorial extends RecordOf<typeof Tutorial> {}

export const Activity = record('com.tavrin.shared.model.Activity', 3915108885, {
  unused01: maybeInt(),
  unused02: maybeInt(),
  unused03: list(any),
  unused04: int(),
  id: maybeText(),
  unused06: text(),
  unused07: id(),
  lastUpdate: time(),
  unused09: id(),
  unused10: int(),
  unused11: maybeText(),
})
export interface Activity extends RecordOf<typeof Activity> {}
