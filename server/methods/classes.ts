/*
 * Answers what learners ask about courses, their documents, their members and the news. Courses,
 * documents and news are read from the content, while memberships and ratings come from the store;
 * `findCourses` brings both together for the course lists and for joining. Joining writes a
 * membership that is either full or waiting, and the member list then shows it depending on who
 * asks. Whether somebody manages a course is worked out from their account and stored memberships,
 * not from what the request says.
 */
import { Access, CourseStatus, Joining, managesMembers } from '../../shared/people/classes'
import {
  Course,
  DocumentInfo,
  JoinCourseResults,
  News,
  Permission,
  Topic,
  UserInfo,
} from '../../shared/records'
import { NewsPlatform, Status, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { Refused } from '../basics/refused'
import { type Caller, everyone, learners, permissionsOf } from '../callers/caller'
import { addMemberships, type Membership, toUserCourse } from '../data/memberships'
import { isOpen } from '../data/people'
import { ratingsOf } from '../data/ratings'
import type { Condition } from '../store/record-table'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

/**
 * A membership joined with its account. `lastAccess` is null for somebody without progress in any
 * topic of the course.
 */
interface Member extends Membership {
  readonly userId: string
  readonly account: string
  readonly name: string
  readonly lastAccess: number | null
}

/** The courses of the content. */
export const courses = defineMethods({
  getCourseCategories: {
    way: 'read',
    callers: everyone,
    // The cast makes the times compare as numbers. As text, '9' would come after '10'.
    run: (_caller, { since }, { content }) =>
      content.select(Topic, `type = ${TopicType.own} AND CAST(lastUpdate AS INTEGER) > ?`, since),
  },
  getCourses: {
    way: 'read',
    callers: everyone,
    run: (_caller, { since }, context) =>
      findCourses(context, 'CAST(lastUpdate AS INTEGER) > ?', since),
  },
  getCoursesByIds: {
    way: 'read',
    callers: everyone,
    run: (_caller, { ids }, context) => findCourses(context, ...among('id', ids)),
  },
  getDocuments: {
    way: 'read',
    callers: everyone,
    // `courseId` carries the id of a lesson, whose own list names the documents. An unknown lesson
    // counts as one without documents.
    run(_caller, { courseId: lessonId }, { content }) {
      const [lesson] = content.select(Topic, 'id = ?', lessonId)
      return content.select(DocumentInfo, ...among('id', lesson?.documentIds ?? []))
    },
  },
})

/** Who is in a course. */
export const members = defineMethods({
  /** The newest first. Teachers also see members who wait, and those with a private profile. */
  getUserCourse: {
    way: 'read',
    callers: everyone,
    maxPageLength: 100,
    async run(caller, { courseId = '', offset, limit, isManager }, { store }) {
      // `isManager` only asks for the full list. Without the right to it the caller gets the
      // ordinary list rather than a refusal.
      const seesAll = isManager && (await mayManageMembers(store, caller, courseId))
      // A row is listed if the caller sees all, if it is the caller's own, or if it is a full
      // membership with an open profile. This is decided before LIMIT and OFFSET, so an offset
      // counts visible members only and pages stay full. The user id settles equal times, which
      // keeps the order the same from page to page.
      const members = await store.all<Member>(
        `SELECT CourseMember.*, account, name, (
           SELECT max(lastUpdate) FROM TopicProgress
           WHERE TopicProgress.userId = Account.id AND TopicProgress.courseId = CourseMember.courseId
         ) AS lastAccess
         FROM CourseMember JOIN Account ON Account.id = CourseMember.userId
         WHERE CourseMember.courseId = ? AND (? = 1 OR Account.id = ?
           OR (CourseMember.status = ${Access.full} AND ${isOpen}))
         ORDER BY since DESC, CourseMember.userId DESC LIMIT ? OFFSET ?`,
        courseId,
        Number(seesAll),
        caller.account?.id,
        limit,
        offset,
      )
      return members.map(member => {
        const { userId: id, account, name, lastAccess, since } = member
        // Whoever shows another name may want to keep that with which they sign in.
        const user = UserInfo.create({ id, account: name ? '' : account, name })
        // Who hasn't studied in the course yet counts as last seen when the membership began.
        return { ...toUserCourse(member), lastAccess: lastAccess ?? since, user }
      })
    },
  },
  joinCourse: {
    way: 'write',
    callers: learners,
    storesMore: true,
    // The stored status follows from the course, not from `kind`: asking to be let into an open
    // course gives full access at once. `kind` matters only for entering directly, which a course
    // that isn't open refuses.
    async run(caller, { userId, courseId, kind }, context) {
      const { store } = context
      const own = caller.signedIn(userId).id
      // Deleted courses aren't found here, so they are refused like unknown ones.
      const [course] = await findCourses(context, 'id = ?', courseId)
      if (!course?.id) throw new Refused('impossible', 'There is no such course')
      const isOpenToAll = course.status === CourseStatus.open
      if (kind === Joining.enter && !isOpenToAll) {
        throw new Refused('notAllowed', 'A teacher has to agree first')
      }
      const status = isOpenToAll ? Access.full : Access.waiting
      // A teacher may let the learner in at the same moment.
      const joining = `INSERT INTO CourseMember(courseId, userId, status, since) VALUES(?, ?, ?, ?)
        ON CONFLICT(courseId, userId) DO UPDATE SET status = excluded.status, since = excluded.since
        WHERE CourseMember.status < excluded.status`
      // A conflict changes the row only if the status rises. Who waits with 2 gets 3 once the
      // course is open, but a full member never falls back to 2, and repeating a request leaves
      // `since` and the place in the list alone.
      await store.run(joining, courseId, own, status, Date.now())
      const sql = 'SELECT * FROM CourseMember WHERE courseId = ? AND userId = ?'
      // Read again because the first result counted the members before this one was added: the
      // first to join an open course has to get 1, not 0.
      const [joined] = await findCourses(context, 'id = ?', courseId)
      // The stored row may hold a higher status than the one computed above, so the answer is
      // taken from it.
      const memberships = await store.all<Membership>(sql, courseId, own)
      return JoinCourseResults.create({
        course: joined,
        memberships: memberships.map(toUserCourse),
      })
    },
  },
})

export const news = defineMethods({
  /** What is meant for the app, the newest first. */
  getNews: {
    way: 'read',
    callers: everyone,
    maxPageLength: 100,
    // Order and page are part of the condition's text, and their values follow in the order of the
    // placeholders. The id separates news of the same date, so that pages neither repeat nor skip
    // any.
    run: (_caller, { offset, limit }, { content }) =>
      content.select(
        News,
        `status = ${Status.published} AND platformShowWeb IN (${NewsPlatform.all}, ${NewsPlatform.app})
         ORDER BY CAST(createDate AS INTEGER) DESC, id LIMIT ? OFFSET ?`,
        limit,
        offset,
      ),
  },
  getNewsSince: {
    way: 'read',
    callers: everyone,
    run: (_caller, { since }, { content }) =>
      content.select(
        News,
        `status = ${Status.published} AND CAST(lastUpdate AS INTEGER) > ?`,
        since,
      ),
  },
})

/**
 * Finds courses that aren't deleted and adds member counts and ratings. The condition's text is
 * placed after an AND without parentheses, so one with OR would have to bring its own, or deleted
 * courses would get through.
 */
async function findCourses({ content, store }: ServiceContext, ...condition: Condition) {
  const [sql, ...values] = condition
  const found = content.select(Course, `status <> ${CourseStatus.deleted} AND ${sql}`, ...values)
  const courseIds = found.map(({ id }) => id!)
  const [isOne, ids] = among('courseId', courseIds)
  // One query counts for all the courses found. Those who wait don't count, and a course without
  // full members has no row, hence the 0 below.
  const counts = await store.all<{ courseId: Id; count: number }>(
    `SELECT courseId, count(*) AS count FROM CourseMember
     WHERE status = ${Access.full} AND ${isOne} GROUP BY courseId`,
    ids,
  )
  const countOf = new Map(counts.map(({ courseId, count }) => [courseId, count]))
  const ratings = await ratingsOf(store, courseIds)
  return found.map((course, index) => {
    // Ratings are matched by position, so `found` must keep the order in which `courseIds` was
    // made from it.
    const { rating: vote, ratingNum: voteNum } = ratings[index]!
    // These come after the spread, so they replace whatever the content holds in the same fields.
    return { ...course, memberNum: countOf.get(course.id!) ?? 0, vote, voteNum }
  })
}

/**
 * Builds the user as `managesMembers` expects it, with the account's permissions and then the
 * memberships from the store, since either the account or a membership can carry permissions.
 * Guests are turned down without a query.
 */
async function mayManageMembers(store: Store, { account }: Caller, courseId: Id) {
  if (!account) return false
  const permission = Permission.create({ codes: permissionsOf(account) })
  const user = UserInfo.create({ id: account.id, loggedIn: true, permission })
  return managesMembers(await addMemberships(store, user), courseId)
}
