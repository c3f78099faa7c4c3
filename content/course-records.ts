/*
 * Converts courses and news into database records. Records refer to each other by ids that `idOf`
 * derives from a kind and a name, such as `course/` with the file, so a reference can be computed
 * wherever it is needed, without looking up its record. Lessons are made before courses, because a
 * course lists the ids of its lessons. Categories come from the courses themselves, which name the
 * one they belong to.
 */
import { groupBy } from '../src/model/basics/group'
import { EditionConfig } from '../src/model/edition'
import { CourseStatus } from '../src/model/people/classes'
import { Course, DocumentInfo, News, Topic, VideoScenario } from '../src/model/records'
import { LanguageId, TopicType } from '../src/model/records/codes'
import type { Content } from './content'
import {
  dateOf,
  documentOf,
  isOpenToAll,
  lessonKey,
  type Course as Source,
  withPictures,
} from './courses'
import type { Files } from './files'
import { factOf, factsOf, type Section } from './pages'
import { findPicture } from './pictures'
import { idOf, published } from './records'

/** The records of courses, with lessons and categories as topics, and of the news. */
export function toCourseRecords({ courses, news }: Content, files: Files) {
  // One list per course, in the order of the courses, since the next line finds the lessons of a
  // course by its index. They are joined only for the topics.
  const lessons = courses.map(course => toLessons(course, files))
  const made = courses.map((course, index) => toCourse(course, index, lessons[index]!, files))
  // A document that several lessons name is made several times with the same id. The map below
  // keeps one record for each id: the last one made, in the place of the first.
  const documents = courses
    .flatMap(course => course.lessons)
    .flatMap(lesson => factsOf(lesson, 'document'))
    .map(({ value }) => toDocument(value, files))
  return {
    topics: [...lessons.flat(), ...toCategories(courses)],
    courses: made,
    documents: [...new Map(documents.map(document => [document.id, document])).values()],
    news: news.map(article => toNews(article, files)),
    videos: courses.flatMap(toVideos),
  }
}

/**
 * The file name is part of the ids of a course and its lessons, so renaming the file changes them
 * all.
 */
const courseId = ({ file }: Source) => idOf(`course/${file}`)
const lessonId = (course: Source, lesson: Section) =>
  idOf(`lesson/${course.file}/${lessonKey(lesson)}`)
const documentId = (value: string) => idOf(documentOf(value).path)
/**
 * A missing picture becomes an empty string, so the records hold text in either case.
 */
const pictureOf = (section: Section, files: Files) =>
  findPicture(files, factOf(section, 'picture')) ?? ''

const toLessons = (course: Source, files: Files) =>
  course.lessons.map((lesson, position) =>
    Topic.create({
      id: lessonId(course, lesson),
      parentId: courseId(course),
      courseId: courseId(course),
      appId: EditionConfig.appId,
      name: lesson.name,
      type: TopicType.tests,
      languageId: LanguageId.english,
      description: withPictures(lesson.markup, files),
      // The topics to practise are elsewhere in the tree.
      childrentIds: factsOf(lesson, 'practice').map(({ value }) => idOf(`topic/${value}`)),
      childrentType: 1,
      documentIds: factsOf(lesson, 'document').map(({ value }) => documentId(value)),
      questionPracticeNum: 0,
      orderIndex: position + 1,
      priority: position + 1,
      lastUpdate: published,
    }),
  )

/** The page that shows above a lesson. */
const toVideos = (course: Source) =>
  course.lessons.flatMap(lesson =>
    factsOf(lesson, 'video').map(({ value }) => {
      const { path, title } = documentOf(value)
      // The video takes over the id of its lesson, which is what ties the two together.
      const id = lessonId(course, lesson)
      return VideoScenario.create({ id, heading: title, url: `/${path}`, status: 1 })
    }),
  )

/**
 * `index` is the position among all courses and counts from 0, while `orderIndex` starts at 1.
 * `lessons` have to be those of this very course, as their ids are stored in this order.
 */
const toCourse = (course: Source, index: number, lessons: readonly Topic[], files: Files) =>
  Course.create({
    id: courseId(course),
    name: course.about.name,
    avatar: pictureOf(course.about, files),
    description: withPictures(course.about.markup, files),
    shortDescription: factOf(course.about, 'summary'),
    ownerName: factOf(course.about, 'teacher'),
    lessonIds: lessons.map(({ id }) => id!),
    status: isOpenToAll(course) ? CourseStatus.open : CourseStatus.published,
    orderIndex: index + 1,
    createDate: published,
    lastUpdate: published,
  })

function toDocument(value: string, files: Files) {
  const { path, title } = documentOf(value)
  // Counts bytes in UTF-8 and not characters, so "é" adds two. The file has to be among `files`,
  // as `byteLength` throws on undefined.
  const size = Buffer.byteLength(files.get(path)!)
  return DocumentInfo.create({ id: documentId(value), title, size, url: `/${path}`, status: 1 })
}

function toCategories(courses: readonly Source[]) {
  const byCategory = groupBy(courses, ({ about }) => factOf(about, 'category'))
  // Sorting makes the numbering independent of the order of the courses. It goes by character
  // codes, so "Zoo" comes before "art".
  return [...byCategory.keys()].sort().map((name, index) =>
    Topic.create({
      id: idOf(`category/${name}`),
      appId: EditionConfig.appId,
      name,
      type: TopicType.own,
      languageId: LanguageId.english,
      childrentIds: byCategory.get(name)!.map(courseId),
      childrentType: 1,
      orderIndex: index + 1,
      priority: index + 1,
      lastUpdate: published,
    }),
  )
}

/**
 * The id is made from the title, so titles have to differ, and a changed title makes another
 * record. The one date of an article serves as both its creation and its last update.
 */
const toNews = (article: Section, files: Files) =>
  News.create({
    id: idOf(`news/${article.name}`),
    title: article.name,
    content: withPictures(article.markup, files),
    avatarUrl: pictureOf(article, files),
    createDate: dateOf(article),
    lastUpdate: dateOf(article),
  })
