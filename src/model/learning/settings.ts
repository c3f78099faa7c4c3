import { UserSetting } from '../records'
import { LanguageId } from '../records/codes'
import { usableDays } from '../records/repairs'

/** What the settings of a learner begin with. */
export const newUserSetting = (userId: string, isListening: boolean) =>
  UserSetting.create({
    userId,
    searchDirect: isListening ? 1 : 0,
    gameWithSound: isListening ? 1 : 0,
    topicId: String(LanguageId.english),
  })

/** What the settings say of who speaks a language, by its id in the list of languages. */
export const speaking = (languageId: number) => ({
  nativeLangId: languageId,
  topicId: String(languageId),
})

/** The colours of cards for who has chosen none. */
export const usualColors = { cardColor: '#333333', cardBackground: '#ffffff' }

/** The colour of text that can be read on a colour such as #203040. */
export function readableOn(background: string) {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(start =>
    Number.parseInt(background.slice(start, start + 2), 16),
  )
  return red * 0.299 + green * 0.587 + blue * 0.114 < 140 ? '#ffffff' : usualColors.cardColor
}

const intervals = ['box1Review', 'box2Review', 'box3Review', 'box4Review', 'boxnReview'] as const

/** Days until a card in a box, 1 to 5, is due again. */
export function reviewDays(setting: UserSetting, box: number) {
  const known = Math.min(Math.max(box, 1), 5)
  return usableDays(known)(setting[intervals[known - 1] ?? 'boxnReview'])
}

const importSources: Record<number, string> = {
  1: 'Quizlet',
  2: 'CourseHero',
  3: 'Cram (FlashcardExchange)',
}

/** The service that a set of cards is imported from. */
export const importSourceName = (source: number) => importSources[source] ?? 'Unknown'
