import type { ChallengeGameData } from './catalogue'
import {
  any,
  flag,
  id,
  int,
  list,
  madeNow,
  map,
  maybeInt,
  maybeText,
  maybeTime,
  plainId,
  ref,
  text,
  time,
} from './fields'
import { type RecordOf, record } from './record'
import type { Profile } from './users'

export const ChallengeGame = record('com.tavrin.shared.model.ChallengeGame', 567605176, {
  appId: id('-1'),
  challengeCouples: list(ref<ChallengeCoupleInfo>('ChallengeCoupleInfo')),
  createUserId: text(),
  createdTime: madeNow(maybeTime()),
  /** The questions and answers as JSON. */
  dataJson: text(),
  /** How long the challenge stays open, in milliseconds. */
  duration: maybeTime(172800000),
  gameData: ref<ChallengeGameData>('ChallengeGameData'),
  id: id(),
  lastUpdate: maybeTime(),
  name: text(),
  numberQuestion: int(),
  playerNames: map(text, text),
  status: int(),
  /** The limit in seconds; -1 for none. */
  timePerQuestion: int(20),
  timePerQuestionSpare1: text(),
  timePerQuestionSpare2: list(any),
  timePerQuestionSpare3: list(any),
})
export interface ChallengeGame extends RecordOf<typeof ChallengeGame> {}

/** The host and one competitor of a challenge. */
export const ChallengeCoupleInfo = record(
  'com.tavrin.shared.model.ChallengeCoupleInfo',
  2728364396,
  {
    answerIndex: map(id, map(text, maybeTime)),
    answerResult: map(id, map(text, flag)),
    answerTime: map(id, map(text, maybeTime)),
    challengeSpare: id('-1'),
    competitorId: maybeText(),
    competitorName: maybeText(),
    competitorSpare: int(1),
    game: ref<ChallengeGame>('ChallengeGame'),
    gameId: id(),
    gameSpare2: text(),
    hostId: maybeText(),
    hostName: maybeText(),
    hostSpare1: int(1),
    hostSpare2: id('-1'),
    /** The answers of both players as JSON. */
    hostsAnswers: maybeText(),
    id: maybeText(),
    lastUpdate: maybeTime(-1),
    opponentProfile: ref<Profile>('Profile'),
    /** One of `PlayerState` for each player. */
    playerStates: map(text, maybeInt),
    scores: map(text, maybeInt),
    /** One of `ChallengeStatus`. */
    status: int(),
    statusSpare: id('-1'),
  },
)
export interface ChallengeCoupleInfo extends RecordOf<typeof ChallengeCoupleInfo> {}

export const MessageInfo = record('com.tavrin.shared.model.MessageInfo', 310620865, {
  appId: id('-1'),
  /** The type of object that a tap on the message opens. */
  target: maybeText(),
  content: maybeText(),
  /** The id of the object that the message is about. */
  objectId: text(),
  id: id(),
  idSpare: text(),
  /** One of `MessageKind`. */
  kind: int(),
  receiverId: maybeText(),
  sendTime: time(),
  senderId: maybeText(),
  status: int(),
  /** 2: about a new version of the app. */
  noticeClass: int(),
})
export interface MessageInfo extends RecordOf<typeof MessageInfo> {}

export const Discussion = record('com.tavrin.shared.model.Discussion', 2174757452, {
  appId: id('-1'),
  childIds: list(id),
  replies: list(ref<Discussion>('Discussion')),
  content: text(),
  createdTime: maybeTime(-1),
  id: id(),
  image: text(),
  /** Users who like the post. */
  likeIds: list(text),
  parentId: id('-1'),
  status: maybeInt(0),
  type: maybeInt(0),
  userId: text(),
  userName: text(),
})
export interface Discussion extends RecordOf<typeof Discussion> {}

export const Conversation = record('com.tavrin.shared.model.Conversation', 749692700, {
  activeTime: time(0),
  id: id(),
  idSpare1: int(),
  idSpare2: plainId('0'),
  /** The members' names by user id. */
  members: map(text, text),
  membersSpare1: maybeText(),
  membersSpare2: maybeText(),
})
export interface Conversation extends RecordOf<typeof Conversation> {}

export const SystemLog = record('com.tavrin.shared.model.SystemLog', 405445417, {
  appId: id(),
  message: maybeText(),
  time: maybeTime(),
  id: id(),
  unused05: maybeText(),
  unused06: id(),
  unused07: maybeText(),
  unused08: int(),
  userId: maybeText(),
  userName: maybeText(),
})
export interface SystemLog extends RecordOf<typeof SystemLog> {}
