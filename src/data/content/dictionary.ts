import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { cleanWord } from '../../../shared/basics/words'
import { isListeningEdition } from '../../../shared/editions/config'
import { toMarkup } from '../../../shared/learning/card-texts'
import { toPlain } from '../../../shared/learning/own-cards'
import { newCardProgress, scheduleReview } from '../../../shared/learning/review'
import { Card, type Topic } from '../../../shared/records'
import { LanguageId } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { network } from '../../device/network'
import { ask } from '../../remote'
import { learner } from '../learner/learner'
import { Turns } from '../sync/turns'
import { findMeanings } from './meanings'
import { addOwnCard, createOwnTopic } from './own-topics'

const { english } = LanguageId
const { dictionaryTopicMark, myDataRootId } = AppConstants

/** Translates a word into the learner's own language. Returns nothing when no translation is found. */
export async function translate(
  word: string,
  frontLanguage: number = english,
): Promise<Card | undefined> {
  const backLanguage = settings().nativeLangId
  const frontText = cleanWord(word)
  if (!frontText) return undefined
  const texts =
    (await askService(frontText, frontLanguage, backLanguage)) ??
    (await findMeanings(frontText, backLanguage, frontLanguage))
  const [backText, ...backTexts] = texts
  if (!backText) return undefined
  return Card.create({ frontText, frontLanguage, backLanguage, backText, backTexts })
}

/** Returns nothing when the service has no translation, or only returns the word itself. */
async function askService(word: string, from: number, to: number): Promise<string[] | undefined> {
  if (!network.isOnline) return undefined
  try {
    const { result } = await ask('translate', { word, from, to })
    const texts = result ? [result.backText, ...result.backTexts].map(toPlain) : []
    const known = texts.filter(found => found && !isSame(found, word))
    return known.length ? known : undefined
  } catch {
    return undefined
  }
}

const isSame = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase()

/** Words are added one at a time, so that no word or topic is created twice. */
const turns = new Turns()

/**
 * Adds a translated word to the learner's "Dictionary" topic, due tomorrow. Only editions that teach a
 * language keep words.
 */
export async function keepWord(word: Card): Promise<void> {
  const { appId } = learner().owner
  if (!isListeningEdition(appId)) return
  const { backText, frontText } = word
  if (backText.trim().toLowerCase().includes(frontText.trim().toLowerCase())) return
  const own = learner()
  await turns.take(async () => {
    // The learner may have logged out since the tap.
    own.owner.signal.throwIfAborted()
    const topic = await dictionaryTopic()
    const known = await own.ownCards.load('parentId = ?', [topic.id])
    if (known.some(card => isSame(card.frontText, frontText))) return
    const texts = { backText: toMarkup(backText), backTexts: word.backTexts.map(toMarkup) }
    const card = await addOwnCard(topic, Card.copy(word, texts))
    const progress = newCardProgress({ ...card, topicId: topic.id! }, own.owner.userId, appId)
    const now = Date.now()
    await own.progress.save({
      ...scheduleReview(progress, settings(), Day.start(now)),
      dataType: card.database,
      lastUpdate: now,
    })
  })
}

async function dictionaryTopic(): Promise<Topic> {
  // Two devices that were offline may each have created this topic.
  const topics = await learner().ownTopics.load('importedId = ?', [dictionaryTopicMark])
  const [known] = topics.sort((a, b) => Number(a.id) - Number(b.id))
  return (
    known ?? createOwnTopic(text('dictionary'), myDataRootId, { importedId: dictionaryTopicMark })
  )
}
