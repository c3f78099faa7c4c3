import type { Card, CardData, CardProgress } from './cards'
import type { DocumentInfo, VideoScenario } from './classes'
import {
  double,
  flag,
  id,
  int,
  list,
  map,
  maybeInt,
  maybeText,
  maybeTime,
  publishedAs,
  ref,
  text,
  time,
  wireOnly,
} from './fields'
import { type RecordOf, record } from './record'
import { atMostAll, courseAsApp } from './repairs'

/** A node of the content: a course, a category, a topic, a lesson, a test or a folder of the learner. */
export const Topic = record(
  'com.tavrin.shared.model.Topic',
  3219243505,
  {
    /** Often 0; `countCards` tells the number then. */
    allCardNum: int(),
    appId: id('-1'),
    avatar: text(),
    cardDatas: map(id, ref<CardData>('CardData')),
    cardProgresses: map(id, ref<CardProgress>('CardProgress')),
    cards: list(ref<Card>('Card')),
    /** The ids of the topics inside, or of the topic itself if it contains cards. */
    childIds: publishedAs('childrentIds', list(id)),
    /** Sorted by priority. */
    childTopics: publishedAs('childrentTopics', list(ref<Topic>('Topic'))),
    /** One of `ChildType`; 0 if unknown. */
    childType: publishedAs('childrentType', int()),
    contents: list(text),
    courseId: id('-1'),
    /** The code of the topic's database. */
    database: wireOnly(int()),
    description: text(),
    documentIds: list(id),
    documents: list(ref<DocumentInfo>('DocumentInfo')),
    duration: int(),
    endTime: time(),
    examCardNum: int(),
    histories: list(ref<TopicHistory>('TopicHistory')),
    id: id(),
    importedId: id('-1'),
    isSelected: wireOnly(flag()),
    unused23: wireOnly(flag()),
    unused24: wireOnly(flag()),
    languageId: int(),
    lastUpdate: maybeTime(-1),
    lastValue: wireOnly(int()),
    level: int(),
    name: text(),
    orderIndex: int(-1),
    parentId: id('-1'),
    pass: int(),
    password: text(),
    paths: list(id),
    pauseTime: int(3),
    platformUsing: int(),
    practiceMode: int(),
    price: double(0, { column: 'text' }),
    priority: int(),
    progress: ref<TopicProgress>('TopicProgress'),
    questionNumber: int(20),
    questionPracticeNum: int(10),
    replay: int(),
    scoreScale: double(10, { column: 'integer' }),
    showQuestion: int(),
    startTime: time(),
    status: int(1),
    synch: int(1),
    tag: text(),
    timePractice: int(),
    totalCardNum: int(),
    type: int(),
    userId: text(),
    userName: text(),
    videoScenario: ref<VideoScenario>('VideoScenario'),
  },
  {
    later: {
      /** Set for a card set that was found: whether it is newer than the copy that the learner has. */
      isNewer: wireOnly(flag()),
    },
  },
)
export interface Topic extends RecordOf<typeof Topic> {}

/** One learner's progress in one topic. */
export const TopicProgress = record(
  'com.tavrin.shared.model.TopicProgress',
  3274826607,
  {
    /** Some records have only a course id. */
    appId: id('-1', { stored: courseAsApp }),
    categoryName: text(),
    courseId: id('-1'),
    id: maybeText(),
    languageId: maybeInt(0),
    /** The number of cards when the progress was calculated. */
    lastChildCardNum: int(),
    lastUpdate: maybeTime(-1),
    parentId: id('-1'),
    passed: maybeInt(0),
    progress: maybeInt(0, { stored: atMostAll }),
    testScore: maybeInt(0),
    topicDatabase: int(),
    topicId: id('-1'),
    userId: text(),
    userName: text(),
    viewNum: maybeInt(0),
  },
  { status: 1 },
)
export interface TopicProgress extends RecordOf<typeof TopicProgress> {}

/** The score of one finished game. */
export const TopicHistory = record(
  'com.tavrin.shared.model.TopicHistory',
  1519096608,
  {
    id: maybeText(),
    lastUpdate: maybeTime(-1),
    parentId: id('-1'),
    score: maybeInt(0),
    userId: text(),
  },
  { status: 1 },
)
export interface TopicHistory extends RecordOf<typeof TopicHistory> {}
