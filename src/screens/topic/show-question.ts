/*
 * Opens a dialog for one card: the preview that games use if a question can be prepared from it,
 * otherwise a plain alert with its picture and texts.
 */
import { html } from 'lit'
import { withPictures } from '../../../shared/basics/media'
import { markPicture } from '../../../shared/basics/picture-marks'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import { isPlayable } from '../../../shared/questions/parts/playable'
import type { Card, Topic } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { prepareCard } from '../../games/asking/prepare'
import { QuestionPreview } from '../../games/browsing/preview'
import { showAlert } from '../../widgets/dialogs/alert'
import '../../widgets/media/markup'
import { fill } from '../../widgets/tell'

/** Shows a question with its answer. Nothing is recorded. */
export async function showQuestion(card: Card, topic?: Topic) {
  const question = isPlayable(card) && (await prepareCard(card))
  // Reached both by cards that aren't playable and by those for which `prepareCard` gives nothing.
  if (!question) return showWhole(card)
  // The preview takes states of a game, so one is made up: no points, and a right first try
  // without a response.
  const states = [{ question, points: 0, first: { right: true, response: undefined } }]
  await fill(new QuestionPreview(), { states, topics: topic && [topic], missed: [''] }).show()
}

/** For cards that no game can ask, shows their text. */
function showWhole(card: Card) {
  const { front, back } = studyQuestion(card)
  const picture = front.image && markPicture(front.image)
  // Empty parts are dropped first, so a card without a picture doesn't begin with blank lines.
  const whole = [picture, front.text, back.text].filter(Boolean).join('<br><br>')
  return showAlert({
    title: text('question'),
    text: html`<app-markup .text=${withPictures(whole)}></app-markup>`,
  })
}
