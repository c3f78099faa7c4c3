/*
 * Declares records that belong to no single subject: failures, pages of results, ratings, tour
 * steps, activities and parts of tests. They follow the same path as the others: `record` fixes
 * the travel order and signature, and the kind of each field decides whether JSON and rows carry
 * it.
 */
import {
  any,
  double,
  id,
  int,
  list,
  map,
  maybeInt,
  maybeText,
  maybeTime,
  plainId,
  text,
  time,
  wireOnly,
} from './fields'
import { type RecordOf, record } from './record'

/** The failure that the service reports instead of a result. */
export const ServerException = record('com.tavrin.shared.ServerException', 3230850702, {
  code: int(),
  message: maybeText(),
})
/**
 * `message` may be undefined, which differs from an empty text and stays different through JSON.
 */
export interface ServerException extends RecordOf<typeof ServerException> {}

/** One page of results and where the next one starts. */
export const CursorResults = record('com.tavrin.shared.model.CursorResults', 2109417602, {
  cursor: maybeText(),
  results: list(any),
})
/**
 * `results` holds values of `any` type and is wire-only, so storing a page keeps just its
 * `cursor`.
 */
export interface CursorResults extends RecordOf<typeof CursorResults> {}

/** How an item, such as a course, was rated. */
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
/**
 * `id` is a boxed int, so a step numbered 0 is still written. `left`, `top` and `unused09` come
 * back as 0, 0 and 'system' whatever they held, and a missing `zoom` is read as 0, not 1.
 */
export interface Tutorial extends RecordOf<typeof Tutorial> {}

/**
 * `id` is a text here, not a 64-bit number, so `decode` accepts strings that `toId` would reject.
 */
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

/**
 * No field is called `id`, so `keyOf` finds no key for it.
 */
export const AppInformation = record('com.tavrin.shared.model.AppInformation', 108236746, {
  unused01: maybeText(),
  unused02: maybeText(),
  unused03: id(),
  unused04: maybeText(),
  unused05: maybeText(),
  unused06: maybeText(),
  unused07: int(),
  unused08: maybeText(),
  unused09: int(),
})
export interface AppInformation extends RecordOf<typeof AppInformation> {}

/**
 * `unused05` is lost in storage and comes back as an empty list.
 */
export const TestScenario = record('com.tavrin.shared.model.TestScenario', 1525837552, {
  unused01: id(),
  unused02: text(),
  id: id(),
  lastUpdate: maybeTime(),
  unused05: list(any),
  unused06: int(),
  unused07: text(),
  unused08: int(),
})
export interface TestScenario extends RecordOf<typeof TestScenario> {}

/**
 * The lists and the map only travel; `unused04`, `unused05` and `unused08` are ids, but none of
 * them serves as the record's key.
 */
export const TestPart = record('com.tavrin.shared.model.TestPart', 3601805183, {
  unused01: list(any),
  unused02: list(any),
  unused03: int(),
  unused04: id(),
  unused05: id(),
  unused06: int(),
  unused07: int(),
  unused08: id(),
  unused09: text(),
  unused10: text(),
  unused11: map(any, any),
  unused12: int(1),
  unused13: int(),
  unused14: int(),
})
export interface TestPart extends RecordOf<typeof TestPart> {}
