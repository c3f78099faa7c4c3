import {
  AuthorizationInfo,
  Card,
  CardDaily,
  CardData,
  CardProgress,
  CardStatistic,
  CardUserStatistic,
  ChallengeCoupleInfo,
  ChallengeGame,
  Conversation,
  Course,
  CursorResults,
  DeviceInfo,
  Discussion,
  DocumentInfo,
  ItemInfo,
  JoinCourseResults,
  MyCardData,
  News,
  Note,
  Profile,
  ScoreData,
  ScoreHistory,
  SystemLog,
  Topic,
  TopicHistory,
  TopicProgress,
  UserCourse,
  UserInfo,
  UserSetting,
  UserSocial,
  VideoScenario,
} from '../records'
import {
  any,
  double,
  type Field,
  flag,
  type Id,
  id,
  int,
  list,
  map,
  maybeInt,
  maybeText,
  maybeTime,
  plainId,
  ref,
  time,
} from '../records/fields'
import { type RecordType, simpleName } from '../records/record'
import { pageLength } from './limits'

/** The behaviour of a call while the learner waits. */
export interface Policy {
  /** The number of retries if there was no response. */
  retries: number
  /** Whether to show the loading dialog. */
  loading: boolean
  /** Whether the call fails immediately if the device is offline. */
  online: boolean
}

/** A parameter with a fixed value. */
interface Constant<T = unknown> extends Field<T> {
  readonly constant: { readonly value: T }
}

interface Options extends Partial<Policy> {
  /** The method's name in messages, if several methods share it or it is misspelt there. */
  wireName?: string
}

/** The parameters in the order of the message format. */
export type Parameters = Readonly<Record<string, Field>>

export interface Method<P extends Parameters = Parameters, R = unknown>
  extends Policy,
    Pick<Options, 'wireName'> {
  readonly parameters: P
  /** Missing if the method returns nothing. */
  readonly result: Field<R> | undefined
}

type Arguments<P> = {
  [N in keyof P as P[N] extends Constant ? never : N]: P[N] extends Field<infer T> ? T : never
}

export type MethodName = keyof typeof methods
export type ArgumentsOf<K extends MethodName> = Arguments<(typeof methods)[K]['parameters']>
export type ResultOf<K extends MethodName> =
  (typeof methods)[K] extends Method<infer _, infer Result> ? Result : never

function method<P extends Parameters, R>(
  parameters: P,
  result: Field<R> | undefined,
  options: Options = {},
): Method<P, R> {
  return { parameters, result, retries: 0, loading: false, online: false, ...options }
}

const nothing: Field<void> | undefined = undefined
const constant = <T>(field: Field<T>, value: T): Constant<T> => ({ ...field, constant: { value } })
export const isConstant = (field: Field): field is Constant => 'constant' in field

const one = <T extends object>(type: RecordType<T>) => ref<T>(simpleName(type)) as Field<T>
const maybe = <T extends object>(type: RecordType<T>) => ref<T>(simpleName(type))
const many = <T extends object>(type: RecordType<T>) => list(maybe(type))
/** Records of any type. */
const anyRecords = <T extends object>() => list(any<T>())

const text = maybeText()
const ids = list(id)
const userIds = list(text)
const userId = text
const appId = id()
const parentId = id()
const since = maybeTime()
const sinceById = map(id, maybeTime)

const challengePage = {
  userId,
  before: time(),
  limit: constant(int(), pageLength),
  appId: plainId(),
}
const postPage = {
  time: time(),
  constant: constant(int(), 0),
  limit: constant(int(), pageLength),
  appId,
  kind: constant(int(), 3),
}

/** The loading dialog blocks the app until the response arrives. */
const awaited = { retries: 1, loading: true, online: true }
/**
 * Without retries: for lists that the learner can request again, and for methods that must not create
 * something twice.
 */
const sentOnce = { loading: true, online: true }
/** Without the loading dialog, since the screen shows its own loading state. */
const quiet = { retries: 1 }

/** All methods of the service with their parameters, results and behaviour. */
export const methods = {
  // Topics and cards
  /** Without an owner, for the edition's content. */
  getTopics: method(
    { ownerId: text, parentId, since, depth: constant(int(), -100), limit: constant(int(), -1) },
    many(Topic),
  ),
  getTopicByIds: method({ ids }, many(Topic), awaited),
  /**
   * `openedId` is the topic of the current screen. `before` is the `lastUpdate` of the last topic
   * received, or -1.
   */
  getTopicsWaitingStatus: method(
    {
      folderId: id(),
      appId,
      openedId: id(),
      before: time(),
      status: constant(int(), 3),
      limit: constant(int(), pageLength),
    },
    many(Topic),
    awaited,
  ),
  /** The card has the topic's first text. */
  updateTopic: method({ topic: one(Topic), card: one(Card) }, maybe(Topic), sentOnce),
  /** Returns a positive number if approved, -1 if not allowed, 0 if there is a conflict. */
  approveTopic: method({ userId, topic: one(Topic) }, int(), awaited),
  getCourseCategories: method({ since: time() }, many(Topic)),
  /** A limit of -1 asks for all. */
  getCards: method({ parentId, since, limit: int() }, many(Card), quiet),
  getCardsOfParents: method(
    { parentIds: ids, since: sinceById, limit: int() },
    map(id, many(Card)),
    { wireName: 'getCards' },
  ),
  /** For cards that the device already has, only changes are returned. */
  getSpecificCardsById: method(
    { ids, missingIds: ids, since: time() },
    map(id, maybe(Card)),
    quiet,
  ),
  getCard: method({ id: id() }, maybe(Card)),
  getCardIdsData: method({ topicIds: ids, since: constant(time(), -1) }, many(CardData)),
  /** The result also has topics without a video; their value is missing. */
  mapVideoForTopic: method(
    { topicIds: ids },
    map(id, maybe(VideoScenario)) as Field<Map<Id, VideoScenario | undefined>>,
    { loading: true },
  ),
  getItemInfos: method({ itemIds: ids }, many(ItemInfo), { retries: 1, loading: true }),
  /** 0 where the learner has given none. */
  getOwnRating: method({ itemId: plainId(), userId }, int()),
  rate: method({ stars: int(), itemId: plainId(), userId }, maybe(ItemInfo), awaited),

  // Card sets, of this service and of others
  /** `authValue6` is the code of the source, `authText1` its sign-in page. */
  getImportSources: method({}, many(AuthorizationInfo), quiet),
  getImportCardSets: method(
    { userId: constant(text, ''), search: text, source: int(), isAuthorized: flag() },
    many(Topic),
    { retries: 1, online: true },
  ),
  /** `code` comes from the source's sign-in page. */
  importAuthentification: method(
    { search: text, code: text, source: int(), kind: int() },
    maybe(AuthorizationInfo),
    awaited,
  ),
  importCardSets: method({ userId, sets: many(Topic), source: int() }, many(Topic), awaited),
  getImportCardsetContent: method(
    {
      userId,
      set: one(Topic),
      source: int(),
      authorization: constant(maybe(AuthorizationInfo), undefined),
      search: text,
      constant: constant(int(), 1),
    },
    maybe(Topic),
    awaited,
  ),
  /** The set's id and its owner's name at the source. */
  getCardsByUserName: method(
    { setId: plainId(), source: int(), search: constant(text, ''), ownerName: text },
    many(Card),
    awaited,
  ),

  // Progress and statistics
  /** Sorted by the date of the next review. */
  getCardProgress: method({ userId, appId, from: time(), to: time() }, many(CardProgress), {
    loading: true,
  }),
  getCardsProgress: method({ parentId, userId, appId, since }, many(CardProgress)),
  getProgressOfCards: method({ userId, cardIds: ids, appId }, many(CardProgress), {
    ...quiet,
    wireName: 'getCardsProgress',
  }),
  updateCardProgress: method({ records: many(CardProgress) }, nothing),
  updateObjects: method({ records: anyRecords() }, nothing, quiet),
  getMyCardIdsData: method({ userId, appId, since }, many(MyCardData), { loading: true }),
  updateMyCardData: method({ records: many(MyCardData) }, nothing),
  getTopicsProgress: method({ parentId, userId, appId, since }, many(TopicProgress), quiet),
  getTopicProgress: method({ userId, since: constant(time(), -1) }, many(TopicProgress), awaited),
  updateTopicProgress: method({ records: many(TopicProgress) }, nothing, {
    ...quiet,
    wireName: 'updateTopicProgess',
  }),
  getTopicHistories: method({ parentId, userId, since }, many(TopicHistory), {
    retries: 1,
    online: true,
  }),
  updateTopicHistory: method({ records: many(TopicHistory) }, nothing, quiet),
  getCardStatistics: method({ cardIds: ids }, many(CardStatistic)),
  /** Special topic ids: none for all topics, 0 for the content, -1 for the skills. */
  getCardUserStatistics: method(
    { userId, topicId: id(), appId, since, limit: constant(int(), -1) },
    many(CardUserStatistic),
    quiet,
  ),
  /** Adds the counts of a game to the totals. Repeating this without a request id would count them twice. */
  updateCardUserStatistics: method({ counted: many(CardUserStatistic) }, nothing),
  getScoreData: method({ userId, appId }, maybe(ScoreData), quiet),

  // Accounts and the device
  /** The password is encrypted. */
  signIn: method({ session: text, account: text, password: text, appId }, maybe(UserInfo), awaited),
  /** `wasSignedIn` is whether a user was signed in on this device. */
  signUp: method(
    { session: text, user: one(UserInfo), wasSignedIn: flag(), appId },
    maybe(UserInfo),
    awaited,
  ),
  /** The user and friends are from the social network. */
  loginWith3RD: method(
    { session: text, user: one(UserInfo), friendIds: userIds, appId },
    maybe(UserInfo),
    awaited,
  ),
  logOut: method({ session: text, userId }, nothing, awaited),
  getUserInfoForDevice: method({ userId, appId }, maybe(UserInfo), { retries: 1, online: true }),
  /** Returns 0 if saved, 1 if the name is taken, 2 if the user is unknown. */
  updateUserInfor: method({ user: one(UserInfo), fromEditor: flag() }, int(), awaited),
  updateDeviceInfo: method({ device: one(DeviceInfo) }, nothing),

  // Settings and profiles
  getUserSetting: method({ userId, since }, maybe(UserSetting)),
  updateUserSetting: method({ records: many(UserSetting) }, nothing, quiet),
  getUserProfiles: method({ userId, appId, since }, many(Profile), quiet),
  updateProfiles: method({ userId, records: many(Profile) }, nothing),
  findProfiles: method({ userId, search: text }, many(Profile), awaited),
  getFriendProfiles: method(
    { userId, friendIds: userIds, appId: plainId(), constant: constant(flag(), false) },
    many(Profile),
    { loading: true },
  ),

  // Friends
  getUserSocial: method({ userId }, maybe(UserSocial), quiet),
  addFriends: method({ userId, friendId: text }, nothing, awaited),
  getAllFriends: method({ userId, friendIds: userIds, appId: plainId() }, many(Profile), awaited),
  getFriendsActivities: method(
    { friendId: text, appId, limit: constant(int(), 5) },
    many(SystemLog),
    sentOnce,
  ),
  getRandomPlayers: method({ appId, count: int() }, many(Profile), {
    ...awaited,
    wireName: 'getRamDomPlayer',
  }),

  // Challenges
  findRandomOpponent: method({ userId, experience: int(), appId }, many(Profile), {
    retries: 1,
    online: true,
  }),
  updateChallenge: method({ userId, game: one(ChallengeGame) }, many(ChallengeCoupleInfo), {
    online: true,
  }),
  getChallengeGame: method({ id: id() }, maybe(ChallengeGame), awaited),
  getChallengeCoupleInfo: method({ id: text }, maybe(ChallengeCoupleInfo), awaited),
  updateChallengeInfo: method({ couple: one(ChallengeCoupleInfo) }, nothing, {
    retries: 1,
    online: true,
  }),
  deleteChallengeInfo: method({ id: text, gameId: id() }, nothing, awaited),
  /** `before` is -1 for the first page, then the `lastUpdate` of the last challenge received. */
  getMyChallengeCoupleInfos: method(challengePage, many(ChallengeCoupleInfo), sentOnce),
  getMyBeChallengeCoupleInfos: method(challengePage, many(ChallengeCoupleInfo), sentOnce),
  getMyChallengeCompletes: method(challengePage, many(ChallengeCoupleInfo), sentOnce),
  /** How many challenges wait for the learner. */
  getWaitingChallengesNumber: method({ userId, appId: plainId() }, int()),
  updateMessageChallenge: method({ coupleId: text, status: constant(int(), 1) }, nothing),

  // Discussions, chat and notes
  /** Time 0 returns the newest page, a positive time newer entries, and a negative one older entries. */
  getDiscussions: method(
    { time: time(), constant: constant(int(), 0), limit: int(), parentId },
    many(Discussion),
    { loading: true },
  ),
  /** `time` is the time of the comment. */
  getDiscussionsAround: method(
    {
      time: time(),
      constant: constant(int(), 0),
      limit: constant(int(), 5),
      cardId: id(),
      commentId: plainId(),
    },
    many(Discussion),
    { wireName: 'getDiscussions' },
  ),
  getPosts: method(postPage, many(Discussion), {
    wireName: 'getDiscussions',
    loading: true,
  }),
  getPostsOfUser: method({ ...postPage, userId }, many(Discussion), {
    wireName: 'getDiscussions',
    loading: true,
  }),
  getDiscussion: method({ id: id() }, maybe(Discussion)),
  /**
   * Entries that were added, changed or deleted since a mark; deleted ones have no value. `talk` is
   * the id of the parent, or "posts-" and the edition's id. If the response has no mark, there were
   * too many changes.
   */
  getDiscussionChanges: method(
    { talk: text, since: time() },
    map(id, maybe(Discussion)) as Field<Map<Id, Discussion | undefined>>,
  ),
  getDiscussionsNumber: method({ parentId }, int()),
  insert: method({ discussion: one(Discussion) }, id()),
  /** Returns the ids of all users who like the entry. */
  like: method({ discussion: one(Discussion) }, userIds),
  deleteDiscussion: method({ id: plainId() }, plainId(), { wireName: 'deleteDisscussion' }),
  getConversation: method(
    { userId, userName: text, otherId: text, otherName: text },
    maybe(Conversation),
  ),
  getConversationById: method({ id: plainId() }, maybe(Conversation), {
    wireName: 'getConversation',
  }),
  /** The latest ones, up to `mostConversations`. */
  getConversations: method({ userId }, many(Conversation), {
    wireName: 'getConversation',
    loading: true,
  }),
  /** As many of those that come after this one, of which `time` is the `activeTime`. */
  getOlderConversations: method({ userId, time: time(), id: plainId() }, many(Conversation)),
  getNoteFromServer: method({ cardId: id(), appId, userId }, maybe(Note)),

  // Messages
  /** `newest` is the time of the newest message on the device. */
  getMessageByUser: method(
    { userId, cursor: text, limit: constant(int(), pageLength), newest: time(), appId },
    maybe(CursorResults),
    { retries: 1, loading: true },
  ),
  setMessageStatus: method({ ids, status: int() }, nothing),
  /** Marks new messages up to a time as seen, all or those about one object. Returns their ids. */
  seeMessages: method({ appId, until: time(), objectId: text }, ids),

  // Classes and news
  getCourses: method({ since: time(), limit: constant(int(), -1) }, many(Course)),
  getCoursesByIds: method({ ids }, many(Course), { wireName: 'getCourses' }),
  /** `isManager` is whether the user manages the course. */
  getUserCourse: method(
    { courseId: id(), offset: int(), limit: int(), order: constant(int(), 0), isManager: flag() },
    many(UserCourse),
    sentOnce,
  ),
  joinCourse: method(
    { userId, courseId: id(), code: constant(text, ''), kind: int(), fee: double() },
    maybe(JoinCourseResults),
    awaited,
  ),
  getDocuments: method({ courseId: id(), userId }, many(DocumentInfo), awaited),
  getNews: method(
    {
      now: time(),
      offset: int(),
      limit: int(),
      constant: constant(int(), 0),
      status: constant(int(), 1),
      kinds: constant(list(maybeInt), [0, 2]),
    },
    many(News),
    sentOnce,
  ),
  getNewsSince: method(
    { since: time(), limit: constant(int(), -1), status: constant(int(), 1) },
    many(News),
    { wireName: 'getNews' },
  ),

  // Feedback
  /** About a card, or about the app if its id is -1. `platform` is 1 for iOS. */
  sendFeedback: method(
    {
      userId,
      cardId: plainId(),
      appId: plainId(),
      title: text,
      description: text,
      constant: constant(text, ''),
      email: text,
      userName: text,
      platform: int(),
      appName: text,
    },
    plainId(),
    awaited,
  ),
  /** The text ends with information about the device. */
  sendFeedBackAboutApp: method({ text, appName: text, email: text }, nothing, awaited),

  // Services of others
  translate: method({ word: text, from: int(), to: int() }, maybe(Card)),
  findPictures: method({ words: text, page: int() }, list(text)),
  /** Returns JSON: the advertising networks for the platform "ios" or "android", with their weights. */
  getAds: method({ platform: text }, text),

  // Methods that this app never calls
  getListedTopics: method({ ids }, many(Topic), { wireName: 'getTopics' }),
  getTopicsOfParents: method(
    { ownerId: constant(text, undefined), parentIds: ids, since: sinceById },
    map(id, many(Topic)),
    { wireName: 'getTopics' },
  ),
  addNewTopicServer: method({ topic: one(Topic) }, maybe(Topic), sentOnce),
  addNewCardServer: method({ card: one(Card) }, maybe(Card), sentOnce),
  /** Both maps use the local ids as keys. */
  addNewCardServers: method({ cards: map(id, maybe(Card)) }, map(id, maybe(Card)), sentOnce),
  getCardDailies: method(
    { userId, appId, firstDay: time(), lastDay: time() },
    many(CardDaily),
    quiet,
  ),
  getCardDaily: method({ id: text }, maybe(CardDaily), quiet),
  updateCardDaily: method({ id: text, status: int() }, nothing, { retries: 1, loading: true }),
  /** `midnight` is the start of today, `day` the same date as dd/MM/yyyy. */
  updateTodayCards: method({ userId, appId, midnight: time(), day: text }, maybe(CardDaily), quiet),
  getTopicProgressByIds: method({ ids: list(text) }, many(TopicProgress), {
    retries: 1,
    loading: true,
    wireName: 'getTopicrogress',
  }),
  getScoreHistories: method({ userId, parentId, since: time() }, many(ScoreHistory), quiet),
  getScoreHistoriesOfTopics: method(
    { userId, parentIds: ids, since: sinceById },
    map(id, many(ScoreHistory)),
    { ...quiet, wireName: 'getScoreHistories' },
  ),
  getAppScoreHistories: method({ userId, appId, since: time() }, many(ScoreHistory), quiet),
  /** Both maps use the table as key: 1 `TopicProgress`, 2 `CardProgress`, 3 `CardIdData`. */
  onloadNewUserDatas: method(
    { userId, appId, since: map(maybeInt, maybeTime) },
    map(maybeInt, anyRecords<TopicProgress | CardProgress | MyCardData>()),
  ),
  loginWithProvider: method({ session: text, user: one(UserInfo), appId }, maybe(UserInfo), {
    ...awaited,
    wireName: 'loginWith3RD',
  }),
  getProfile: method({ userId, appId }, maybe(Profile), awaited),
  saveNote: method({ note: one(Note) }, nothing),
  pushNotification: method(
    { senderId: text, receiverId: text, message: text, payload: text, gameId: text, appId },
    int(),
  ),
}
