import { sharing } from '../device/share'
import { AppConstants, EditionConfig } from '../model/edition'
import { text } from '../texts'
import { cardsOf, type QuestionData } from './engine/kind'

/** The service has a page of the app for everybody, also for friends of those who use the phone app. */
export async function shareQuestion(question: QuestionData) {
  const { card, gameType } = question
  const ids = cardsOf(question).map(({ id }) => id)
  const url = new URL('/', new URL(AppConstants.serviceBaseUrl, location.href))
  url.search = `question${ids.join('-')}database${card.database}gametype${gameType}`
  await sharing.share({ title: EditionConfig.appName, text: text('question'), url: url.href })
}
