import { MessageKind } from '../records/codes'

/**
 * What learners are told about each other. The names of the events are stored and sent, so they never change. `type` and
 * `kind` say what a tap on the notice opens, and `text` is the message that follows the name of who did it.
 */
export const noticeEvents = {
  comment: { type: '2', kind: MessageKind.comment, text: 'commentedOnFollowedQuestion' },
  reply: { type: '3', kind: MessageKind.reply, text: 'repliedOnFollowedQuestion' },
  replyToYou: { type: '3', kind: MessageKind.reply, text: 'repliedToYourComment' },
  message: { type: 'new_massage_chat', kind: MessageKind.chat, text: 'sentYouMessage' },
  friend: { type: 'add_friend', kind: MessageKind.friend, text: 'wantsToBeFriend' },
  overtaken: { type: 'friend_activity', kind: MessageKind.activity, text: 'hasPassedYou' },
  challenge: { type: 'challengeGame', kind: MessageKind.challenge, text: 'sentYouChallenge' },
  played: { type: 'challengeGame', kind: MessageKind.challenge, text: 'playedYourChallenge' },
  rejected: {
    type: 'challengeGameReject',
    kind: MessageKind.challenge,
    text: 'rejectedYourChallenge',
  },
} as const

export type NoticeName = keyof typeof noticeEvents
