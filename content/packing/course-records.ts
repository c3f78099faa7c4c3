import { groupBy } from '../../shared/basics/group'
import { EditionConfig } from '../../shared/editions/config'
import { CourseStatus } from '../../shared/people/classes'
import { Course, DocumentInfo, News, Topic, VideoScenario } from '../../shared/records'
import { TopicType } from '../../shared/records/codes'
import type { Files } from '../files/files'
import { findPicture } from '../files/pictures'
import { idOf } from '../ids/keep-ids'
import type { Content } from '../reading/content'
import {
  dateOf,
  documentOf,
  isOpenToAll,
  type Course as Source,
  withPictures,
} from '../reading/courses'
import { courseName, lessonName, topicName } from '../reading/items'
import { languageOf } from '../reading/language'
import { factOf, factsOf, type Section } from '../reading/pages'
import { published } from './topic-records'

/** The records of courses, with lessons and categories as topics, and of the news. */
export function toCourseRecords(content: Content, files: Files) {
  const { courses, news } = content
  const made = courses.map((course, index) => toCourse(course, index, content, files))
  const documents = courses
    .flatMap(course => course.lessons)
    .flatMap(lesson => factsOf(lesson, 'document'))
    .map(({ value }) => toDocument(value, files))
  return {
    topics: [...made.flatMap(({ lessons }) => lessons), ...toCategories(content)],
    courses: made.map(({ course }) => course),
    documents: [...new Map(documents.map(document => [document.id, document])).values()],
    news: news.map(article => toNews(article, files)),
    videos: courses.flatMap(course => toVideos(course, content)),
  }
}

const documentId = (value: string) => idOf(documentOf(value).path)
const pictureOf = (section: Section, files: Files) =>
  findPicture(files, factOf(section, 'picture')) ?? ''

/** The language of a course, or else that of the edition. */
const languageIn = ({ about }: Source, { language }: Content) =>
  languageOf(factOf(about, 'language')) ?? language

const toLessons = (course: Source, content: Content, files: Files) =>
  course.lessons.map((lesson, position) =>
    Topic.create({
      id: content.idOf(lessonName(course, lesson)),
      parentId: content.idOf(courseName(course)),
      courseId: content.idOf(courseName(course)),
      appId: EditionConfig.appId,
      name: lesson.name,
      type: TopicType.tests,
      languageId: languageIn(course, content),
      description: withPictures(lesson.markup, files),
      // The topics to practise are elsewhere in the tree.
      childrentIds: factsOf(lesson, 'practice').map(({ value }) => content.idOf(topicName(value))),
      childrentType: 1,
      documentIds: factsOf(lesson, 'document').map(({ value }) => documentId(value)),
      questionPracticeNum: 0,
      orderIndex: position + 1,
      priority: position + 1,
      lastUpdate: published,
    }),
  )

/** The page that shows above a lesson. */
const toVideos = (course: Source, { idOf }: Content) =>
  course.lessons.flatMap(lesson =>
    factsOf(lesson, 'video').map(({ value }) => {
      const { path, title } = documentOf(value)
      const id = idOf(lessonName(course, lesson))
      return VideoScenario.create({ id, heading: title, url: `/${path}`, status: 1 })
    }),
  )

function toCourse(source: Source, index: number, content: Content, files: Files) {
  const lessons = toLessons(source, content, files)
  const course = Course.create({
    id: content.idOf(courseName(source)),
    name: source.about.name,
    avatar: pictureOf(source.about, files),
    description: withPictures(source.about.markup, files),
    shortDescription: factOf(source.about, 'summary'),
    fromLang: languageIn(source, content),
    ownerName: factOf(source.about, 'teacher'),
    lessonIds: lessons.map(({ id }) => id!),
    status: isOpenToAll(source) ? CourseStatus.open : CourseStatus.published,
    orderIndex: index + 1,
    createDate: published,
    lastUpdate: published,
  })
  return { course, lessons }
}

function toDocument(value: string, files: Files) {
  const { path, title } = documentOf(value)
  const size = Buffer.byteLength(files.get(path)!)
  return DocumentInfo.create({ id: documentId(value), title, size, url: `/${path}`, status: 1 })
}

function toCategories({ courses, idOf, language }: Content) {
  const byCategory = groupBy(courses, ({ about }) => factOf(about, 'category'))
  return [...byCategory.keys()].sort().map((name, index) =>
    Topic.create({
      id: idOf(`category/${name}`),
      appId: EditionConfig.appId,
      name,
      type: TopicType.own,
      languageId: language,
      childrentIds: byCategory.get(name)!.map(course => idOf(courseName(course))),
      childrentType: 1,
      orderIndex: index + 1,
      priority: index + 1,
      lastUpdate: published,
    }),
  )
}

const toNews = (article: Section, files: Files) =>
  News.create({
    id: idOf(`news/${article.name}`),
    title: article.name,
    content: withPictures(article.markup, files),
    avatarUrl: pictureOf(article, files),
    createDate: dateOf(article),
    lastUpdate: dateOf(article),
  })
