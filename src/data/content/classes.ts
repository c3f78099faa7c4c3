import { EditionConfig } from '../../../shared/editions/config'
import { afterVisit } from '../../../shared/learning/topics'
import {
  Access,
  accessLevel,
  CourseStatus,
  Joining,
  managesMembers,
} from '../../../shared/people/classes'
import { Course, DocumentInfo, News, Topic, type UserCourse } from '../../../shared/records'
import { NewsPlatform, Status, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { refusals } from '../../../shared/wire/refusals'
import { appId, ownAppId } from '../../core/edition'
import { currentUser, displayName, isLoggedIn, session, userId } from '../../core/session'
import { network } from '../../device/network'
import { ask, call } from '../../remote'
import { among } from '../../storage/store'
import { learner } from '../learner/learner'
import { keepMemberships } from '../learner/memberships'
import { databases } from '../sync/databases'
import { codeOf } from '../sync/exchange'
import { Listing } from '../sync/listing'

const courses = () => databases().content.store(Course)
const notDeleted = `status <> ${CourseStatus.deleted}`

/** The courses on the device. */
export const loadCourses = () => courses().load(notDeleted)

export const loadCourse = async (id: Id): Promise<Course | undefined> =>
  (await courses().load(`id = ? AND ${notDeleted}`, [id]))[0]

/** The same courses with the service's current members and ratings. */
export async function refreshCourses(known: readonly Course[]): Promise<readonly Course[]> {
  if (!known.length) return known
  if (known.some(course => accessTo(course) === Access.waiting)) await refreshMemberships()
  const { result } = await ask('getCoursesByIds', { ids: known.map(({ id }) => id!) })
  await courses().save(result)
  const fresh = new Map(result.map(course => [course.id, course]))
  return known.map(course => fresh.get(course.id) ?? course)
}

/**
 * Stores courses, categories and news that are newer than the stored ones. Returns whether there were
 * any.
 */
export async function fetchClasses(): Promise<boolean> {
  if (EditionConfig.hasFixedTopics || !network.isOnline) return false
  const { content } = databases()
  const topics = content.store(Topic)
  const [courseTime, newsTime, categoryTime] = await Promise.all([
    courses().newest(),
    storedNews().newest(),
    topics.newest('type = ?', [TopicType.own]),
  ])
  const [newCourses, news, categories] = await Promise.all([
    ask('getCourses', { since: courseTime }),
    ask('getNewsSince', { since: newsTime }),
    ask('getCourseCategories', { since: categoryTime }),
  ])
  await content.write(
    courses().saving(newCourses.result),
    storedNews().saving(news.result),
    topics.saving(categories.result),
  )
  return [newCourses, news, categories].some(({ result }) => result.length > 0)
}

/** Updates the learner's memberships, since a teacher may have accepted them meanwhile. */
async function refreshMemberships() {
  const own = session()
  const asked = { userId: userId(), appId: ownAppId() }
  const { result: user } = await ask('getUserInfoForDevice', asked)
  if (!user || own.signal.aborted) return
  const { joinedCourseIds, managedCourseIds, personCourses } = user
  Object.assign(own.user, { joinedCourseIds, managedCourseIds, personCourses })
  await keepMemberships(own.user)
}

/** The learner's access level in a course. */
export const accessTo = ({ id }: Course) => accessLevel(currentUser(), id!)

/** Joins an open course, or asks to join a closed one. Returns the updated course. */
export async function joinCourse(course: Course): Promise<Course> {
  const { signal } = session()
  const { cost: fee, id: courseId, status } = course
  const join = (kind: number) => call('joinCourse', { userId: userId(), courseId, kind, fee })
  const joined =
    status === CourseStatus.open
      ? await join(Joining.enter).catch(error => {
          // The course may have been closed since this device loaded it.
          if (codeOf(error) !== refusals.notAllowed || signal.aborted) throw error
          return join(Joining.ask)
        })
      : await join(Joining.ask)
  if (!joined) throw new Error('The service knows no such course')
  if (signal.aborted) return course
  for (const membership of joined.memberships) {
    currentUser().personCourses.set(membership.courseId!, membership)
  }
  await keepMemberships(currentUser())
  return joined.course ?? course
}

/** Returns the learner's own rating, or 0. */
export const ownRating = async ({ id }: Course): Promise<number> =>
  (await ask('getOwnRating', { itemId: id!, userId: userId() })).result

/** Rates a course. Returns the course with its new average rating. */
export async function rateCourse(course: Course, stars: number): Promise<Course> {
  const info = await call('rate', { stars, itemId: course.id!, userId: userId() })
  return Course.copy(course, { vote: info?.rating, voteNum: info?.ratingNum })
}

const pageSize = 15

/** The members of a course, the latest first. `onPage` gets the number of members on each further page. */
export const membersOf = ({ id: courseId }: Course, onPage: (count: number) => void) =>
  new Listing<UserCourse, number>({
    idOf: ({ user }) => user?.id,
    load: async (offset = 0) => {
      const isManager = managesMembers(currentUser(), courseId!)
      const asked = { courseId, offset, limit: pageSize, isManager }
      const { result: items } = await ask('getUserCourse', asked)
      if (offset) onPage(items.length)
      return { items, next: items.length < pageSize ? undefined : offset + pageSize }
    },
  })

/** The documents of a lesson. Those that aren't on the device are fetched from the service. */
export async function loadDocuments({ id, documentIds }: Topic): Promise<readonly DocumentInfo[]> {
  const store = databases().content.store(DocumentInfo)
  const known = await store.load(among('id'), [documentIds])
  if (known.length >= documentIds.length) return inOrder(known, documentIds)
  const documents = await call(
    'getDocuments',
    { courseId: id, userId: userId() },
    { loading: false },
  )
  await store.save([...documents])
  return inOrder(documents, documentIds)
}

const inOrder = (documents: readonly DocumentInfo[], ids: readonly Id[]) =>
  documents.toSorted((a, b) => ids.indexOf(a.id!) - ids.indexOf(b.id!))

/** The progress of a lesson that was opened. */
const visited = 50

/** Records the first visit to a lesson. */
export async function visitLesson(lesson: Topic): Promise<void> {
  const { topics } = learner()
  const isNoted = async () => (await topics.ofTopics([lesson.id!])).size > 0
  if (await isNoted()) return
  // Another device may already have recorded more progress.
  if (isLoggedIn() && !(await topics.isKnown())) {
    await topics.synchronise()
    if (await isNoted()) return
  }
  const { courseId } = lesson
  const visit = afterVisit(lesson, { id: userId(), name: displayName() }, appId(), visited)
  await topics.save({ ...visit, courseId })
}

const newsSize = 10
const inApp = `status = ${Status.published} AND platformShowWeb IN (${NewsPlatform.all}, ${NewsPlatform.app})
  ORDER BY CAST(createDate AS INTEGER) DESC, id`

const storedNews = () => databases().content.store(News)

/** The news on the device, the latest first. */
export const loadNews = () => storedNews().load(inApp)

/** All news; when the service can't be reached, the news on the device. */
export const newsList = () =>
  new Listing<News, number>({
    idOf: ({ id }) => id,
    load: async (offset = 0) => {
      const items = await newsPage(offset)
      return { items, next: items.length < newsSize ? undefined : offset + newsSize }
    },
  })

async function newsPage(offset: number): Promise<readonly News[]> {
  try {
    const { result } = await ask('getNews', { now: Date.now(), offset, limit: newsSize })
    await storedNews().save(result)
    return result
  } catch (error) {
    console.warn('The news come from this device:', error)
    return (await loadNews()).slice(offset, offset + newsSize)
  }
}
