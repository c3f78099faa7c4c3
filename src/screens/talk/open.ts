import { html } from 'lit'
import { within } from '../../../shared/basics/within'
import type { Conversation, Discussion, Profile } from '../../../shared/records'
import { TalkType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { attempt, ui, withLoading } from '../../core/ui'
import { findCard } from '../../data/content/cards'
import { loadCourse } from '../../data/content/classes'
import { packedContent } from '../../data/content/packed'
import { conversationOf, conversationWith, othersIn, titleOf } from '../../data/people/chats'
import { watchPresence } from '../../data/people/presence'
import { talkAbout } from '../../data/people/talk'
import { ask } from '../../remote'
import { fill } from '../../widgets/tell'
import './comment'
import './subject'
import { TalkPanel } from './talk-panel'

/** Opens the comments on something. With `commentId`, scrolls to that comment. */
export function openDiscussion(parentId: Id, type: number, commentId?: Id) {
  const talk = talkAbout({ parentId, type })
  const panel = fill(new TalkPanel(), { heading: text('discussion'), talk })
  if (type === TalkType.card) {
    void showCard(panel, parentId)
    void showName(panel, parentId).catch(console.warn)
  }
  if (commentId) void find(panel, commentId)
  void panel.show()
}

async function showCard(panel: TalkPanel, cardId: Id) {
  const card = await findCard(cardId).catch(console.warn)
  if (card) panel.about = html`<app-talk-subject .card=${card}></app-talk-subject>`
}

/** A notice doesn't tell whether its comment is on a card, or on a course or lesson. Only these have a name. */
async function showName(panel: TalkPanel, id: Id) {
  const named = (await loadCourse(id)) ?? (await packedContent.topics([id]))[0]
  if (named) panel.subheading = named.name
}

async function find(panel: TalkPanel, commentId: Id) {
  const { talk } = panel
  if (await talk.find(commentId)) panel.sought = commentId
  else if (!talk.entries.failed) ui.toast(text('commentRemoved'))
}

/** Opens the replies to a comment, which is loaded if only its id is known. With `replyId`, scrolls to that reply. */
export async function openReplies(about: Id | Discussion, replyId?: Id) {
  const found = async (id: Id) => (await ask('getDiscussion', { id })).result
  await attempt(async () => {
    const comment = typeof about === 'string' ? await withLoading(() => found(about)) : about
    if (!comment) return ui.toast(text('commentRemoved'))
    const entry = { ...comment, replies: [] }
    const talk = talkAbout({ parentId: comment.id!, type: TalkType.reply })
    const panel = fill(new TalkPanel(), { heading: text('reply'), talk, kind: 'replies' })
    panel.about = html`<app-comment class="about" still .entry=${entry}></app-comment>`
    if (replyId) void find(panel, replyId)
    void panel.show()
  })
}

export const openChat = (person: Profile) =>
  openFound(person.userId, () => conversationWith(person))
export const openConversation = (id: Id) => openFound(id, () => conversationOf(id))

/** The ids of those whose chats were just tapped. Until the page shows that it waits, they can be tapped again. */
const opening = new Set<string>()
/** Longer than until the page shows that. */
const openingMs = 1000

async function openFound(id: string, find: () => Promise<Conversation | undefined>) {
  if (opening.has(id)) return
  opening.add(id)
  const opened = attempt(async () => {
    const conversation = await withLoading(find)
    // It goes with the account of either learner.
    if (conversation) showChat(conversation)
    else ui.toast(text('personGone'))
  }, text('personGone'))
  await within(openingMs, opened, false)
  opening.delete(id)
}

export function showChat(conversation: Conversation) {
  const talk = talkAbout({ parentId: conversation.id!, type: TalkType.reply, isChat: true })
  const panel = fill(new TalkPanel(), { heading: titleOf(conversation), talk, kind: 'chat' })
  void panel.show()
  const { signal } = panel
  const [other, ...more] = othersIn(conversation)
  if (other && !more.length) {
    const tellPresence = (presence?: { isOnline: boolean }) => {
      panel.subheading = presence?.isOnline ? text('online') : ''
    }
    watchPresence(other.id, tellPresence, signal)
  }
}
