import { isListeningEdition } from '../edition'
import type { Card } from '../records'
import type { Id } from '../records/fields'

/** Whether the answer is short enough to be typed. */
export function isShortAnswer({ frontText, backText }: Card, appId: Id) {
  const isListening = isListeningEdition(appId)
  const answer = (isListening ? frontText : backText).trim()
  const isOne = isListening || !answer.includes('/')
  return answer !== '' && answer.split(/\s+/).length <= 3 && isOne
}
