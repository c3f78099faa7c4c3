/*
 * Turns unusable record values into usable ones and passes valid ones through; declarations such
 * as `UserSetting` hand some of these functions over as `stored`, which `repair` calls with the
 * value and the whole record.
 */
import { LanguageId } from './codes'
import type { Id } from './fields'

/** Corrections for invalid values. */

const defaultDays = [1, 3, 10, 50, 100]

/**
 * Zero days for box 3 become 10; a box past the fifth falls back to 1.
 */
export const usableDays = (box: number) => (days: number) =>
  days > 0 ? days : (defaultDays[box - 1] ?? 1)

export const usableLanguage = (languageId: number) =>
  languageId > 0 ? languageId : LanguageId.english

export const usableLanguageId = (languageId: Id | undefined): Id =>
  String(usableLanguage(Number(languageId ?? 0)))

export const usableSlideTime = (seconds: number) => (seconds > 0 && seconds <= 10 ? seconds : 5)

export const usableFont = (scale: number) => (scale >= 1.5 ? scale : 2)

/** A card is passed after three or four right answers. */
export const usableBoxes = (count: number) => Math.min(Math.max(count, 3), 4)

export const atLeastFirstBox = (box: number) => Math.max(box, 1)

export const atMostAll = (percent: number | undefined) => Math.min(percent ?? 0, 100)

export const withoutLeadingSlash = (path: string) => path.replace(/^\//, '')

/**
 * A missing or negative app id, such as -1, gives way to `courseId`; 0 is kept.
 */
export const courseAsApp = (appId: Id | undefined, record: Readonly<Record<string, unknown>>) =>
  Number(appId ?? -1) < 0 ? (record.courseId as Id | undefined) : appId
