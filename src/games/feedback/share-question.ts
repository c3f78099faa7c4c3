import { AppConstants } from '../../../shared/basics/constants'
import { EditionConfig } from '../../../shared/editions/config'
import { cardsOf, type QuestionData } from '../../../shared/questions/parts/question'
import { text } from '../../../shared/texts'
import { sharing } from '../../device/share'

/**
 * Shares a link to the web version of the app, which works without an installed app, and a picture of
 * the question if it is shown.
 */
export async function shareQuestion(question: QuestionData, shown?: Element | null) {
  const { card, gameType } = question
  const ids = cardsOf(question).map(({ id }) => id)
  const url = new URL('/', new URL(AppConstants.serviceBaseUrl, location.href))
  url.search = `question${ids.join('-')}database${card.database}gametype${gameType}`
  const shared = { title: EditionConfig.appName, text: text('question'), url: url.href }
  await sharing.shareOrCopy(shared, shown)
}
