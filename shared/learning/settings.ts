import { UserSetting } from '../records'
import { LanguageId, lastBox, SetSource } from '../records/codes'
import { usableDays } from '../records/repairs'

/** The default settings of a new learner. */
export const newUserSetting = (userId: string, isListening: boolean) =>
  UserSetting.create({
    userId,
    searchDirect: isListening ? 1 : 0,
    topicId: String(LanguageId.english),
  })

/** The settings that depend on the native language. */
export const speaking = (languageId: number) => ({
  nativeLangId: languageId,
  topicId: String(languageId),
})

/** The default colours of cards. */
export const usualColors = { cardColor: '#333333', cardBackground: '#ffffff' }

/** A text colour that is readable on this background, given as #203040. */
export function readableOn(background: string) {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(start =>
    Number.parseInt(background.slice(start, start + 2), 16),
  )
  return red * 0.299 + green * 0.587 + blue * 0.114 < 140 ? '#ffffff' : usualColors.cardColor
}

/** Whether cards that were answered wrong come before new ones. */
export const asksWrongFirst = ({ studyOrder }: UserSetting) => studyOrder === 1

const intervals = ['box1Review', 'box2Review', 'box3Review', 'box4Review', 'boxnReview'] as const

/** The review interval of a box from 1 to 5, in days. */
export function reviewDays(setting: UserSetting, box: number) {
  const known = Math.min(Math.max(box, 1), lastBox)
  return usableDays(known)(setting[intervals[known - 1] ?? 'boxnReview'])
}

const importSources: Record<number, string> = {
  [SetSource.quizlet]: 'Quizlet',
  [SetSource.courseHero]: 'CourseHero',
  [SetSource.cram]: 'Cram (FlashcardExchange)',
}

/** The name of a service from which card sets can be imported. */
export const importSourceName = (source: number) => importSources[source] ?? 'Unknown'
