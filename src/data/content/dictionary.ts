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
import { Mutex } from '../sync/mutex'
import { findMeanings } from './meanings'
import { addOwnCard, createOwnTopic } from './own-topics'

const { english } = LanguageId
const { dictionaryTopicMark, myDataRootId } = AppConstants

/** How long the service's translation waits for the device's, whose dictionary may still be arriving. */
const timeoutMs = 5000

/**
 * Translates a word into the learner's own language, with what is on the device and what the service adds. Yields
 * nothing when no translation is found.
 */
export async function* translate(word: string, frontLanguage: number = english) {
  const backLanguage = settings().nativeLangId
  const frontText = cleanWord(word)
  if (!frontText) return
  const theirs = askService(frontText, frontLanguage, backLanguage)
  const here = findMeanings(frontText, backLanguage, frontLanguage).catch((error): string[] => {
    console.warn(error)
    return []
  })
  const isLate = Promise.all([theirs, new Promise(resolve => setTimeout(resolve, timeoutMs))])
  const inOrder = await Promise.race([
    here.then(() => [here, theirs]),
    isLate.then(() => [theirs, here]),
  ])
  const texts: string[] = []
  for (const coming of inOrder) {
    const news = (await coming).filter(text => !texts.some(known => isSame(known, text)))
    if (!news.length) continue
    texts.push(...news)
    const [backText, ...backTexts] = texts
    yield Card.create({ frontText, frontLanguage, backLanguage, backText, backTexts })
  }
}

/** The service may have no translation, or only return the word itself. */
async function askService(word: string, from: number, to: number): Promise<string[]> {
  if (!network.isOnline) return []
  try {
    const { result } = await ask('translate', { word, from, to })
    const texts = result ? [result.backText, ...result.backTexts].map(toPlain) : []
    return texts.filter(found => found && !isSame(found, word))
  } catch {
    return []
  }
}

const isSame = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase()

/** Words are added one at a time, so that no word or topic is created twice. */
const mutex = new Mutex()

/**
 * Adds a translated word to the learner's "Dictionary" topic, due tomorrow. Only editions that teach a
 * language keep words.
 */
export async function keepWord(word: Card): Promise<void> {
  const { appId } = learner().owner
  if (!isListeningEdition()) return
  const { backText, frontText } = word
  if (backText.trim().toLowerCase().includes(frontText.trim().toLowerCase())) return
  const own = learner()
  await mutex.runExclusive(async () => {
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
