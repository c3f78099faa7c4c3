/*
 * Turns written courses and news into the records that go into the content database. Each course
 * makes its lessons first and then lists their ids, while categories come from grouping the
 * courses by a property. Links are never looked up: both ends work out an id from the same name or
 * path, so the naming must stay the same on both sides.
 */
import { groupBy } from '../../shared/basics/group'
import { EditionConfig } from '../../shared/editions/config'
import { CourseStatus } from '../../shared/people/classes'
import { Course, DocumentInfo, News, Topic, VideoScenario } from '../../shared/records'
import { ChildType, Status, TopicType } from '../../shared/records/codes'
import type { Files } from '../files/files'
import { findPicture } from '../files/pictures'
import { makeId } from '../ids/keep-ids'
import type { Content } from '../reading/content'
import { type CourseText, documentOf, isOpenToAll } from '../reading/courses'
import { courseName, lessonName, topicName } from '../reading/items'
import { languageOf } from '../reading/language'
import { embedPictures } from '../reading/markup'
import { dateOf } from '../reading/news'
import { propertiesOf, propertyOf, type Section } from '../reading/pages'
import { contentDate } from './card-records'

/** The records of courses, with lessons and categories as topics, and of the news. */
export function toCourseRecords(content: Content, files: Files) {
  const { courses, news } = content
  // The order in which the courses were read becomes their order in the app.
  const made = courses.map((course, index) => toCourse(course, index, content, files))
  // A lesson may name several documents, and several lessons the same one, so this list can hold
  // repeated records.
  const documents = courses
    .flatMap(course => course.lessons)
    .flatMap(lesson => propertiesOf(lesson, 'document'))
    .map(({ value }) => toDocument(value, files))
  // The Map keeps one record for each document id. If lessons give the same document different
  // titles, the last one stays.
  return {
    topics: [...made.flatMap(({ lessons }) => lessons), ...toCategories(content)],
    courses: made.map(({ course }) => course),
    documents: [...new Map(documents.map(document => [document.id, document])).values()],
    news: news.map(article => toNews(article, files)),
    videos: courses.flatMap(course => toVideos(course, content)),
  }
}

/**
 * Only the path counts, not the title, so lessons that name a document differently still lead to
 * the same record.
 */
const documentId = (value: string) => makeId(documentOf(value).path)
const pictureOf = (section: Section, files: Files) =>
  findPicture(files, propertyOf(section, 'picture')) ?? ''

/** The language of a course, or else that of the edition. */
const languageIn = ({ about }: CourseText, { language }: Content) =>
  languageOf(propertyOf(about, 'language')) ?? language

/**
 * The id of the course is both parent and `courseId`; the latter tells lessons from other topics
 * in their table. Positions start at 1, and the order of the course's `lessonIds` is the same.
 */
const toLessons = (course: CourseText, content: Content, files: Files) =>
  course.lessons.map((lesson, position) =>
    Topic.create({
      id: content.idOf(lessonName(course, lesson)),
      parentId: content.idOf(courseName(course)),
      courseId: content.idOf(courseName(course)),
      appId: EditionConfig.appId,
      name: lesson.name,
      type: TopicType.tests,
      languageId: languageIn(course, content),
      description: embedPictures(lesson.markup, files),
      // The topics to practise are elsewhere in the tree.
      childIds: propertiesOf(lesson, 'practice').map(({ value }) => content.idOf(topicName(value))),
      childType: ChildType.topics,
      documentIds: propertiesOf(lesson, 'document').map(({ value }) => documentId(value)),
      questionPracticeNum: 0,
      orderIndex: position + 1,
      priority: position + 1,
      lastUpdate: contentDate,
    }),
  )

/** The page that shows above a lesson. */
const toVideos = (course: CourseText, { idOf }: Content) =>
  course.lessons.flatMap(lesson =>
    propertiesOf(lesson, 'video').map(({ value }) => {
      const { path, title } = documentOf(value)
      // The page has the id of its lesson, which is the only link between the two.
      const id = idOf(lessonName(course, lesson))
      return VideoScenario.create({ id, heading: title, url: `/${path}`, status: Status.published })
    }),
  )

function toCourse(written: CourseText, index: number, content: Content, files: Files) {
  // Must come before the course, which needs the ids of its lessons.
  const lessons = toLessons(written, content, files)
  const course = Course.create({
    id: content.idOf(courseName(written)),
    name: written.about.name,
    avatar: pictureOf(written.about, files),
    description: embedPictures(written.about.markup, files),
    shortDescription: propertyOf(written.about, 'summary'),
    fromLang: languageIn(written, content),
    ownerName: propertyOf(written.about, 'teacher'),
    lessonIds: lessons.map(({ id }) => id!),
    status: isOpenToAll(written) ? CourseStatus.open : CourseStatus.published,
    orderIndex: index + 1,
    createDate: contentDate,
    lastUpdate: contentDate,
  })
  return { course, lessons }
}

function toDocument(value: string, files: Files) {
  const { path, title } = documentOf(value)
  // Counts bytes, not characters: in UTF-8 an "é" takes two. The document has to be among the
  // files, as `byteLength` throws on undefined.
  const size = Buffer.byteLength(files.get(path)!)
  return DocumentInfo.create({
    id: documentId(value),
    title,
    size,
    url: `/${path}`,
    status: Status.published,
  })
}

function toCategories({ courses, idOf, language }: Content) {
  // Categories aren't written anywhere as such: one exists as soon as a course names it.
  const byCategory = groupBy(courses, ({ about }) => propertyOf(about, 'category'))
  // Sorted by name, so the order of the courses doesn't matter. Courses in "Work", "Exams" and
  // "Work" give "Exams" at position 1 and "Work" at 2, with two courses.
  return [...byCategory.keys()].sort().map((name, index) =>
    Topic.create({
      id: idOf(`category/${name}`),
      appId: EditionConfig.appId,
      name,
      type: TopicType.own,
      languageId: language,
      childIds: byCategory.get(name)!.map(course => idOf(courseName(course))),
      childType: ChildType.topics,
      orderIndex: index + 1,
      priority: index + 1,
      lastUpdate: contentDate,
    }),
  )
}

/**
 * The id comes from the title, so an article with a new title is a new record. Both dates are the
 * article's own, unlike the fixed `contentDate` of the other records.
 */
const toNews = (article: Section, files: Files) =>
  News.create({
    id: makeId(`news/${article.name}`),
    title: article.name,
    content: embedPictures(article.markup, files),
    avatarUrl: pictureOf(article, files),
    createDate: dateOf(article),
    lastUpdate: dateOf(article),
  })
