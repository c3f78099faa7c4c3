import { wordsIn } from '../basics/find-words'
import type { Card } from '../records'

/** Whether the answer is short enough to be typed. In listening editions, the answer is the front. */
export function isShortAnswer({ frontText, backText }: Card, isListening: boolean) {
  const answer = (isListening ? frontText : backText).trim()
  const isOne = isListening || !answer.includes('/')
  return answer !== '' && wordsIn(answer).length <= 3 && isOne
}
