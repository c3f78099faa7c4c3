import { newOwnId } from '../../../shared/basics/own-ids'
import { toMarkup } from '../../../shared/learning/card-texts'
import { Card, CardData, type ItemInfo, Topic } from '../../../shared/records'
import { SourceCode, TopicStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { appId } from '../../core/edition'
import { displayName, userId } from '../../core/session'
import { network } from '../../device/network'
import { ask, call, callForReply } from '../../remote'
import { listen } from '../../remote/live'
import { learner } from '../learner/learner'
import { ownContent, ownRootOf } from './own'
import { fetchTopics, saveTopics } from './refresh'
import { loadChildTopics, loadTopics } from './topics'
import { asRead, loadWaitingTopics } from './waiting'

export interface TaskDraft {
  title: string
  description: string
  content: string
  /** The ids that the text and its card get. If the reply is lost, the text is sent again with the same ones. */
  id?: Id
  cardId?: Id
}

/** The texts that were written for a notebook: all approved ones, or only the learner's own. */
export async function loadTasks(notebook: Topic, onlyMine = false): Promise<Topic[]> {
  const root = ownRootOf(notebook.type)!
  if (onlyMine) {
    const waiting = await loadChildTopics(root)
    const accepted = await loadChildTopics({ ...notebook, database: SourceCode.own })
    return [...waiting.filter(({ importedId }) => importedId === notebook.id), ...accepted]
  }
  const [waiting = []] = await Promise.all([
    loadWaitingTopics(root.id!, notebook.id!).catch(console.warn),
    // Texts by other learners come after the app was delivered, also where its topics are fixed.
    network.isOnline && fetchTopics(notebook.id!).catch(console.warn),
  ])
  const published = await loadChildTopics(notebook)
  // After a restore from a backup, a text waits again that this device still has as accepted.
  const isWaiting = new Set(waiting.map(({ id }) => id))
  const own = new Map((await loadChildTopics(root)).map(topic => [topic.id, topic]))
  const accepted = published.filter(({ id }) => !isWaiting.has(id))
  return [...waiting, ...accepted.map(topic => own.get(topic.id) ?? topic)]
}

/** Calls the listener when a text for the notebook was approved, or may have been, until the signal is aborted. */
export function followTasks(notebookId: Id, listener: () => void, signal: AbortSignal) {
  const renew = async () => {
    // What became of the learner's own texts.
    await learner().ownTopics.synchronise().catch(console.warn)
    if (!signal.aborted) listener()
  }
  listen(`topics/${notebookId}`, renew, signal)
}

/** The topic of a text. Only administrators get those by others that aren't published yet. */
export async function findTask(id: Id): Promise<Topic | undefined> {
  const [known] = await loadTopics([id])
  if (known || !network.isOnline) return known
  return (await ask('getTopicByIds', { ids: [id] })).result[0]
}

/** The ratings of the tasks; none when offline. */
export async function loadRatings(tasks: readonly Topic[]): Promise<Map<Id, ItemInfo>> {
  if (!tasks.length || !network.isOnline) return new Map()
  const { result } = await ask('getItemInfos', { itemIds: tasks.map(({ id }) => id!) })
  return new Map(result.map(info => [info.id!, info]))
}

/** Returns the task's rating after this one. */
export async function rateTask(itemId: Id, stars: number): Promise<ItemInfo> {
  const info = await call('rate', { stars, itemId, userId: userId() })
  if (!info) throw new Error('The service has not taken the vote')
  return info
}

/** Sends a text to the service, where it waits for approval. */
export async function sendTask(notebook: Topic, task: TaskDraft): Promise<Topic> {
  const { type, id } = notebook
  const more = { type, userId: userId(), userName: displayName(), appId: appId() }
  const topic = Topic.create({
    ...more,
    id: task.id || newOwnId(),
    name: task.title.trim(),
    description: withEmphasis(task.description),
    parentId: ownRootOf(type)!.id,
    importedId: id,
    status: TopicStatus.waiting,
  })
  const card = Card.create({
    id: task.cardId || newOwnId(),
    type,
    userId: userId(),
    frontText: withEmphasis(task.content),
    hasChild: 1,
  })
  const reply = await callForReply('updateTopic', { topic, card })
  const stored = reply.result
  if (!stored) throw new Error('The service has not taken the text')
  const { ownCards, ownTopics } = learner()
  await ownCards.accept(stored.cards)
  await ownTopics.accept([stored], reply)
  return { ...stored, database: SourceCode.own }
}

/** Publishes a text. Returns the service's result code: above 0 means success. */
export async function approveTask(notebook: Topic, task: Topic): Promise<number> {
  const id = task.id!
  const parentId = Number(task.importedId) > 0 ? task.importedId : notebook.id
  const approved = Topic.copy(task, { parentId, status: TopicStatus.published, importedId: '-1' })
  const answer = (await call('approveTopic', { userId: userId(), topic: asRead(approved) })) ?? -2
  if (answer <= 0) return answer
  const [list] = task.cardDatas.size ? task.cardDatas.values() : await ownContent.lists([id])
  const cardIds = [...(list?.cardIds ?? [])]
  approved.cardDatas = new Map([[id, CardData.create({ id, parentId: id, cardIds })]])
  await saveTopics([approved])
  if (task.userId === userId()) await learner().ownTopics.accept([approved])
  return answer
}

/** Converts **bold** and *italic* words to HTML, as in messages, and keeps the line breaks. */
export const withEmphasis = (text: string) =>
  toMarkup(text.trim())
    .replace(/\*\*(.+?)\*\*/g, '<b>$1</b>')
    .replace(/\*(.+?)\*/g, '<i>$1</i>')
