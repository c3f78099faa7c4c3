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
} from './fields'
import type {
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
} from './records'

/** How a call behaves around its request. */
export interface Policy {
  /** How often a request that got no answer is sent again. */
  retries: number
  /** Whether the loading dialog shows meanwhile. */
  loading: boolean
  /** Whether an off-line device refuses the call at once. */
  online: boolean
}

/** A parameter that callers don't choose. */
interface Always<T = unknown> extends Field<T> {
  readonly always: { readonly value: T }
}

interface Options extends Partial<Policy> {
  /** The service's name of the method, where several of ours share one. */
  wireName?: string
}

export interface Method<P extends readonly Field[] = readonly Field[], R = unknown>
  extends Policy,
    Pick<Options, 'wireName'> {
  readonly parameters: P
  /** Absent where the service answers nothing. */
  readonly result: Field<R> | undefined
}

type Arguments<P> = P extends readonly [infer First, ...infer Rest]
  ? First extends Always
    ? Arguments<Rest>
    : First extends Field<infer T>
      ? [T, ...Arguments<Rest>]
      : never
  : []

export type MethodName = keyof typeof methods
export type ArgumentsOf<K extends MethodName> = Arguments<(typeof methods)[K]['parameters']>
export type ResultOf<K extends MethodName> =
  (typeof methods)[K] extends Method<infer _, infer Result> ? Result : never

/** Every method as the function that one side calls and the other side offers. */
export type Calls = { [K in MethodName]: (...args: ArgumentsOf<K>) => Promise<ResultOf<K>> }

const nothing: Field<void> | undefined = undefined

function method<const P extends readonly Field[], R>(
  parameters: P,
  result: Field<R> | undefined,
  options: Options = {},
): Method<P, R> {
  return { parameters, result, retries: 0, loading: false, online: false, ...options }
}

const always = <T>(field: Field<T>, value: T): Always<T> => ({ ...field, always: { value } })
const one = <T>(name: string) => ref<T>(name) as Field<T>
const many = <T>(name: string) => list(ref<T>(name))
/** Records that name their own types. */
const anyRecords = <T extends object>() => list(any<T>())

const text = maybeText()
const ids = list(id)
const userIds = list(text)
const userId = text
const appId = id()
const parentId = id()
const since = maybeTime()
const sinceById = map(id, maybeTime)

// The learner waits for the answer.
const awaited = { retries: 1, loading: true, online: true }
const shown = { loading: true, online: true }
// The learner goes on meanwhile.
const quiet = { retries: 1 }
// What creates something is never sent again by itself: a lost reply would make a duplicate.
const creating = { loading: true, online: true }

/**
 * Every method of the service: its parameters in the order in which they travel, its result,
 * and how it is called unless the caller says otherwise.
 */
export const methods = {
  // Topics and cards
  /** Owner's user id (absent for the edition's content), parent, newest known change. */
  getTopics: method(
    [userId, parentId, since, always(int(), -100), always(int(), -1)],
    many<Topic>('Topic'),
  ),
  getListedTopics: method([ids], many<Topic>('Topic'), { wireName: 'getTopics' }),
  getTopicsOfParents: method(
    [always(text, undefined), ids, sinceById],
    map(id, many<Topic>('Topic')),
    { wireName: 'getTopics' },
  ),
  getTopicByIds: method([ids], many<Topic>('Topic'), awaited),
  /** Folder shown, app, topic that the screen is opened on, `lastUpdate` of the last topic received or -1. */
  getTopicsWaitingStatus: method(
    [parentId, appId, id(), time(), always(int(), 3), always(int(), 10)],
    many<Topic>('Topic'),
    awaited,
  ),
  addNewTopicServer: method([one<Topic>('Topic')], ref<Topic>('Topic'), creating),
  /** The topic, and a card that carries its first text. */
  updateTopic: method([one<Topic>('Topic'), one<Card>('Card')], ref<Topic>('Topic'), creating),
  /** Answers a positive number when approved, -1 without the right, 0 for a conflict. */
  approveTopic: method([userId, one<Topic>('Topic')], int(), awaited),
  getCourseCategories: method([time()], many<Topic>('Topic')),
  /** Parent, newest known change, limit or -1. */
  getCards: method([parentId, since, int()], many<Card>('Card'), quiet),
  getCardsOfParents: method([ids, sinceById, int()], map(id, many<Card>('Card')), {
    wireName: 'getCards',
  }),
  /** All ids asked for, those that are missing here, newest known change. */
  getSpecificCardsById: method([ids, ids, time()], map(id, ref<Card>('Card')), quiet),
  getCard: method([id()], ref<Card>('Card')),
  addNewCardServer: method([one<Card>('Card')], ref<Card>('Card'), creating),
  /** Both maps are keyed by the ids that the device made. */
  addNewCardServers: method([map(id, ref<Card>('Card'))], map(id, ref<Card>('Card')), creating),
  getCardIdsData: method([ids, always(time(), -1)], many<CardData>('CardData')),
  /** Topics without a scenario are in the answer too, with nothing as value. */
  mapVideoForTopic: method(
    [ids],
    map(id, ref<VideoScenario>('VideoScenario')) as Field<Map<Id, VideoScenario | undefined>>,
    { loading: true },
  ),
  getItemInfos: method([ids], many<ItemInfo>('ItemInfo'), { retries: 1, loading: true }),
  /** Stars, rated item, user. */
  rate: method([int(), plainId(), userId], ref<ItemInfo>('ItemInfo'), creating),

  // Card sets of outside services
  /** Search text, source, whether an authorisation just ended. */
  getImportCardSets: method([always(text, ''), text, int(), flag()], many<Topic>('Topic'), {
    retries: 1,
    online: true,
  }),
  /** Search text, code of the sign-in page, source, kind of authorisation. */
  importAuthentification: method(
    [text, text, int(), int()],
    ref<AuthorizationInfo>('AuthorizationInfo'),
    awaited,
  ),
  importCardSets: method([userId, many<Topic>('Topic'), int()], many<Topic>('Topic'), awaited),
  /** User, set, source, search text. */
  getImportCardsetContent: method(
    [
      userId,
      one<Topic>('Topic'),
      int(),
      always(ref<AuthorizationInfo>('AuthorizationInfo'), undefined),
      text,
      always(int(), 1),
    ],
    ref<Topic>('Topic'),
    awaited,
  ),
  /** The set's id at the source, source, owner's name there. */
  getCardsByUserName: method(
    [plainId(), int(), always(text, ''), text],
    many<Card>('Card'),
    awaited,
  ),

  // Progress and statistics
  /** User, app, first and last review time. */
  getCardProgress: method([userId, appId, time(), time()], many<CardProgress>('CardProgress'), {
    loading: true,
  }),
  getCardsProgress: method([parentId, userId, appId, since], many<CardProgress>('CardProgress')),
  getProgressOfCards: method([userId, ids, appId], many<CardProgress>('CardProgress'), {
    ...quiet,
    wireName: 'getCardsProgress',
  }),
  updateCardProgress: method([many<CardProgress>('CardProgress')], nothing),
  updateObjects: method([anyRecords()], nothing, quiet),
  getMyCardIdsData: method([userId, appId, since], many<MyCardData>('MyCardData'), {
    loading: true,
  }),
  updateMyCardData: method([many<MyCardData>('MyCardData')], nothing),
  /** User, app, first and last day. */
  getCardDailies: method([userId, appId, time(), time()], many<CardDaily>('CardDaily'), quiet),
  getCardDaily: method([text], ref<CardDaily>('CardDaily'), quiet),
  updateCardDaily: method([text, int()], nothing, { retries: 1, loading: true }),
  /** User, app, today's midnight, today as dd/MM/yyyy. */
  updateTodayCards: method([userId, appId, time(), text], ref<CardDaily>('CardDaily'), quiet),
  getTopicsProgress: method(
    [parentId, userId, appId, since],
    many<TopicProgress>('TopicProgress'),
    quiet,
  ),
  getTopicrogress: method([list(text)], many<TopicProgress>('TopicProgress'), {
    retries: 1,
    loading: true,
  }),
  getTopicProgress: method(
    [userId, always(time(), -1)],
    many<TopicProgress>('TopicProgress'),
    awaited,
  ),
  updateTopicProgess: method([many<TopicProgress>('TopicProgress')], nothing, quiet),
  getTopicHistories: method([parentId, userId, since], many<TopicHistory>('TopicHistory'), {
    retries: 1,
    online: true,
  }),
  updateTopicHistory: method([many<TopicHistory>('TopicHistory')], nothing, quiet),
  getCardStatistics: method([ids], many<CardStatistic>('CardStatistic')),
  getCardUserStatistics: method(
    [userId, parentId, appId, since, always(int(), -1)],
    many<CardUserStatistic>('CardUserStatistic'),
    quiet,
  ),
  /** Carries what one game adds to the totals, so a second arrival would count twice. */
  updateCardUserStatistics: method([many<CardUserStatistic>('CardUserStatistic')], nothing),
  getScoreData: method([userId, appId], ref<ScoreData>('ScoreData'), quiet),
  getScoreHistories: method([userId, parentId, time()], many<ScoreHistory>('ScoreHistory'), quiet),
  getScoreHistoriesOfTopics: method(
    [userId, ids, sinceById],
    map(id, many<ScoreHistory>('ScoreHistory')),
    { ...quiet, wireName: 'getScoreHistories' },
  ),
  getAppScoreHistories: method([userId, appId, time()], many<ScoreHistory>('ScoreHistory'), quiet),
  /** Newest known change of the tables 1 `TopicProgress`, 2 `CardProgress` and 3 `CardIdData`. */
  onloadNewUserDatas: method(
    [userId, appId, map(maybeInt, maybeTime)],
    map(maybeInt, anyRecords<TopicProgress | CardProgress | MyCardData>()),
  ),

  // Accounts and the device
  /** Session, account, enciphered password, app. */
  signIn: method([text, text, text, appId], ref<UserInfo>('UserInfo'), awaited),
  /** Session, account, whether a user was signed in here, app. */
  signUp: method(
    [text, one<UserInfo>('UserInfo'), flag(), appId],
    ref<UserInfo>('UserInfo'),
    creating,
  ),
  /** Session, user of the social network, ids of the friends there, app. */
  loginWith3RD: method(
    [text, one<UserInfo>('UserInfo'), userIds, appId],
    ref<UserInfo>('UserInfo'),
    creating,
  ),
  loginWithProvider: method([text, one<UserInfo>('UserInfo'), appId], ref<UserInfo>('UserInfo'), {
    ...creating,
    wireName: 'loginWith3RD',
  }),
  logOut: method([text, userId], nothing, awaited),
  getUserInfoForDevice: method([userId, appId], ref<UserInfo>('UserInfo'), {
    retries: 1,
    online: true,
  }),
  /** Answers 0 when saved, 1 for a user name already taken, 2 for an unknown one. */
  updateUserInfor: method([one<UserInfo>('UserInfo'), flag()], int(), awaited),
  updateDeviceInfo: method([one<DeviceInfo>('DeviceInfo')], nothing),

  // Settings and profiles
  getUserSetting: method([userId, since], ref<UserSetting>('UserSetting')),
  updateUserSetting: method([many<UserSetting>('UserSetting')], nothing, quiet),
  getUserProfiles: method([userId, appId, since], many<Profile>('Profile'), quiet),
  updateProfiles: method([userId, many<Profile>('Profile')], nothing),
  getProfile: method([userId, appId], ref<Profile>('Profile'), awaited),
  findProfiles: method([userId, text], many<Profile>('Profile'), awaited),
  getFriendProfiles: method(
    [userId, userIds, plainId(), always(flag(), false)],
    many<Profile>('Profile'),
    { loading: true },
  ),

  // Friends
  getUserSocial: method([userId], ref<UserSocial>('UserSocial'), quiet),
  addFriends: method([userId, userId], nothing, awaited),
  getAllFriends: method([userId, userIds, plainId()], many<Profile>('Profile'), awaited),
  getFriendsActivities: method(
    [userId, appId, always(int(), 5)],
    many<SystemLog>('SystemLog'),
    shown,
  ),
  getRamDomPlayer: method([appId, int()], many<Profile>('Profile'), awaited),

  // Challenges
  /** User, experience, app. */
  findRandomOpponent: method([userId, int(), appId], many<Profile>('Profile'), {
    retries: 1,
    online: true,
  }),
  updateChallenge: method(
    [userId, one<ChallengeGame>('ChallengeGame')],
    many<ChallengeCoupleInfo>('ChallengeCoupleInfo'),
    { online: true },
  ),
  getChallengeGame: method([id()], ref<ChallengeGame>('ChallengeGame'), awaited),
  getChallengeCoupleInfo: method([text], ref<ChallengeCoupleInfo>('ChallengeCoupleInfo'), awaited),
  updateChallengeInfo: method([one<ChallengeCoupleInfo>('ChallengeCoupleInfo')], nothing, {
    retries: 1,
    online: true,
  }),
  deleteChallengeInfo: method([text, id()], nothing, awaited),
  getMyChallengeCoupleInfos: method(
    [userId, time(), always(int(), 10), plainId()],
    many<ChallengeCoupleInfo>('ChallengeCoupleInfo'),
    shown,
  ),
  getMyBeChallengeCoupleInfos: method(
    [userId, time(), always(int(), 10), plainId()],
    many<ChallengeCoupleInfo>('ChallengeCoupleInfo'),
    shown,
  ),
  getMyChallengeCompletes: method(
    [userId, time(), always(int(), 10), plainId()],
    many<ChallengeCoupleInfo>('ChallengeCoupleInfo'),
    shown,
  ),
  updateMessageChallenge: method([text, always(int(), 1)], nothing),

  // Discussions, chat and notes
  /** Time to start from, count, parent. */
  getDiscussions: method(
    [time(), always(int(), 0), int(), parentId],
    many<Discussion>('Discussion'),
    { loading: true },
  ),
  /** Created time of a comment, card, comment. */
  getDiscussionsAround: method(
    [time(), always(int(), 0), always(int(), 5), id(), plainId()],
    many<Discussion>('Discussion'),
    { wireName: 'getDiscussions' },
  ),
  getPosts: method(
    [always(time(), 0), always(int(), 0), always(int(), 10), appId, always(int(), 3)],
    many<Discussion>('Discussion'),
    { wireName: 'getDiscussions', loading: true },
  ),
  getPostsOfUser: method(
    [always(time(), 0), always(int(), 0), always(int(), 10), appId, always(int(), 3), userId],
    many<Discussion>('Discussion'),
    { wireName: 'getDiscussions', loading: true },
  ),
  getDiscussion: method([id()], ref<Discussion>('Discussion')),
  getDiscussionsNumber: method([parentId], int()),
  insert: method([one<Discussion>('Discussion')], id()),
  /** Answers the ids of all users who like it now. */
  like: method([one<Discussion>('Discussion')], userIds),
  deleteDisscussion: method([plainId()], plainId()),
  /** User and name, the other user and name. */
  getConversation: method([userId, text, userId, text], ref<Conversation>('Conversation')),
  getConversationById: method([plainId()], ref<Conversation>('Conversation'), {
    wireName: 'getConversation',
  }),
  getConversations: method([userId], many<Conversation>('Conversation'), {
    wireName: 'getConversation',
    loading: true,
  }),
  getNoteFromServer: method([id(), appId, userId], ref<Note>('Note')),
  saveNote: method([one<Note>('Note')], nothing),

  // Messages
  /** User, cursor, time of the newest message held, app. */
  getMessageByUser: method(
    [userId, text, always(int(), 10), time(), appId],
    ref<CursorResults>('CursorResults'),
    { retries: 1, loading: true },
  ),
  setMessageStatus: method([ids, int()], nothing),
  /** Sender, receiver, text, payload, game, app. */
  pushNotification: method([userId, userId, text, text, text, appId], int()),

  // Classes and news
  getCourses: method([time(), always(int(), -1)], many<Course>('Course')),
  getCoursesByIds: method([ids], many<Course>('Course'), { wireName: 'getCourses' }),
  /** Course, offset, count, whether the user administers it. */
  getUserCourse: method(
    [id(), int(), int(), always(int(), 0), flag()],
    many<UserCourse>('UserCourse'),
    shown,
  ),
  /** User, course, kind of request, fee. */
  joinCourse: method(
    [userId, id(), always(text, ''), int(), double()],
    ref<JoinCourseResults>('JoinCourseResults'),
    creating,
  ),
  getDocuments: method([id(), userId], many<DocumentInfo>('DocumentInfo'), awaited),
  /** Now, offset, count. */
  getNews: method(
    [time(), int(), int(), always(int(), 0), always(int(), 1), always(list(maybeInt), [0, 2])],
    many<News>('News'),
    shown,
  ),
  getNewsSince: method([time(), always(int(), -1), always(int(), 1)], many<News>('News'), {
    wireName: 'getNews',
  }),

  // Feedback
  /** User, card or -1, app, title, description, e-mail, user's name, 1 on iOS, app's name. */
  sendFeedback: method(
    [userId, plainId(), plainId(), text, text, always(text, ''), text, text, int(), text],
    plainId(),
    creating,
  ),
  /** Text with the device report, app's name, e-mail. */
  sendFeedBackAboutApp: method([text, text, text], nothing, creating),
}
