import { LanguageId, TopicType } from '../src/model/codes'
import { EditionConfig } from '../src/model/edition'
import { Course, DocumentInfo, News, Topic } from '../src/model/records'
import type { Content } from './content'
import { dateOf, documentOf, lessonKey, withPictures } from './courses'
import type { Files } from './files'
import { factOf, factsOf, type Section } from './pages'
import { findPicture } from './pictures'
import { idOf, published } from './records'

/** Everybody may join a course of the content at once. */
const open = 4

/** Courses, with their lessons and categories as topics, and the news. */
export function toCourseRecords({ courses, news }: Content, files: Files) {
  const topics: Topic[] = []
  const documents = new Map<string, DocumentInfo>()
  const pictureOf = (section: Section) => findPicture(files, factOf(section, 'picture')) ?? ''

  const made = courses.map(({ file, about, lessons }, index) => {
    const id = idOf(`course/${file}`)
    const made = lessons.map((lesson, position) =>
      Topic.create({
        id: idOf(`lesson/${file}/${lessonKey(lesson)}`),
        parentId: id,
        courseId: id,
        appId: EditionConfig.appId,
        name: lesson.name,
        type: TopicType.tests,
        languageId: LanguageId.english,
        description: withPictures(lesson.markup, files),
        // What there is to practise hangs elsewhere in the tree.
        childrentIds: factsOf(lesson, 'practice').map(({ value }) => idOf(`topic/${value}`)),
        childrentType: 1,
        documentIds: factsOf(lesson, 'document').map(({ value }) => addDocument(value)),
        questionPracticeNum: 0,
        orderIndex: position + 1,
        priority: position + 1,
        lastUpdate: published,
      }),
    )
    topics.push(...made)
    return Course.create({
      id,
      name: about.name,
      avatar: pictureOf(about),
      description: withPictures(about.markup, files),
      shortDescription: factOf(about, 'summary'),
      ownerName: factOf(about, 'teacher'),
      lessonIds: made.map(lesson => lesson.id!),
      status: open,
      orderIndex: index + 1,
      createDate: published,
      lastUpdate: published,
    })
  })

  function addDocument(value: string) {
    const { path, title } = documentOf(value)
    const id = idOf(path)
    const size = Buffer.byteLength(files.get(path)!)
    documents.set(id, DocumentInfo.create({ id, title, size, url: `/${path}`, status: 1 }))
    return id
  }

  const categoryOf = (index: number) => factOf(courses[index]!.about, 'category')
  const categories = [...new Set(courses.map((_, index) => categoryOf(index)))].sort()
  for (const [index, name] of categories.entries()) {
    topics.push(
      Topic.create({
        id: idOf(`category/${name}`),
        appId: EditionConfig.appId,
        name,
        type: TopicType.own,
        languageId: LanguageId.english,
        childrentIds: made.filter((_, course) => categoryOf(course) === name).map(({ id }) => id!),
        childrentType: 1,
        orderIndex: index + 1,
        priority: index + 1,
        lastUpdate: published,
      }),
    )
  }

  const articles = news.map(article =>
    News.create({
      id: idOf(`news/${article.name}`),
      title: article.name,
      content: withPictures(article.markup, files),
      avatarUrl: pictureOf(article),
      createDate: dateOf(article),
      lastUpdate: dateOf(article),
    }),
  )
  return { topics, courses: made, documents: [...documents.values()], news: articles }
}
