/*
 * Turns a stored notice into the text to show and, where there is a target, a function that opens
 * it. `readNotice` rejects what can't be read; `wayTo` then picks the target, first by the type in
 * the content and then by the kind of the notice. Reading opens nothing: that waits until the
 * returned function is called.
 */
import type { MessageInfo } from '../../../shared/records'
import { MessageKind, TalkType, versionNotice } from '../../../shared/records/codes'
import { parseJson } from '../../../shared/records/json'
import { text } from '../../../shared/texts'
import { ownAppId } from '../../core/edition'
import { panels } from '../../core/panels'
import { noticeText } from '../../data/people/notices'
import { updateApp } from '../../device/store'
import { showPerson } from '../people/show-person'

/** What a notice says, and what a tap on it opens. */
export interface ShownNotice {
  readonly text: string
  /** Missing if there is nothing to open. */
  readonly open?: () => unknown
}

/** Returns nothing if the notice can't be read. */
export function readNotice(notice: MessageInfo): ShownNotice | undefined {
  // Comes before the parsing, so this notice is shown whatever its content is.
  if (notice.noticeClass === versionNotice) {
    return { text: text('newVersionAvailable'), open: updateApp }
  }
  const content = parseJson(notice.content ?? '') as Record<string, unknown> | null | undefined
  const said = noticeText(notice)
  // Parsed content may be null, hence the `?.`. `wayTo` relies on this check for its type.
  if (typeof content?.type !== 'string' || said === undefined) return undefined
  return { text: said, open: wayTo(notice, content) }
}

function wayTo(
  { kind, objectId }: MessageInfo,
  content: Readonly<Record<string, unknown>>,
): ShownNotice['open'] {
  // Ids may be numbers or strings in the JSON: 8 becomes '8', and a missing key becomes an empty
  // string.
  const id = (key: string) => String(content[key] ?? '')
  const target = String(content.type)
  if (target.toLowerCase() === 'challengegame') {
    // `||` rather than `??`, because an empty `objectId` must give way to the game's id too.
    return () => panels.challengeResult(objectId || id('gameId'))
  }
  if (target === 'discussion') return () => panels.discussion(objectId, TalkType.card)
  if (target.toLowerCase() === 'none') return undefined
  switch (kind) {
    case MessageKind.comment: {
      const about = id('COMMENT_CARD_ID')
      // A comment about the app itself carries the app's own id in the place of a card's id.
      const type = about === ownAppId() ? TalkType.item : TalkType.card
      return () => panels.discussion(about, type, id('COMMENT_ID'))
    }
    case MessageKind.reply:
      return () => panels.replies(id('COMMENT_ID'), id('REPLY_ID'))
    case MessageKind.chat:
      return () => panels.conversation(id('CONVERSATION_ID'))
    case MessageKind.friend:
      return () => showPerson(id('FRIEND_ID'))
  }
  // A notice of another kind keeps its text but leads nowhere.
  return undefined
}
