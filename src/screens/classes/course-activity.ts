/*
 * Drives the page of one course, with its tabs, lessons, members, comments, rating and joining.
 * The view's course property is the shared state: show() replaces it together with heading and
 * access, and the other methods read it from there, so a course must be shown before the lists are
 * opened. The known course appears first; the lessons and the refreshed course follow
 * independently of each other.
 */
import { Access } from '../../../shared/people/classes'
import type { Course, Topic } from '../../../shared/records'
import { TalkType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { borrowAppId } from '../../core/edition'
import { ensureAccount, panels } from '../../core/panels'
import { goTo, type Place } from '../../core/places'
import { userId } from '../../core/session'
import { attempt, ui, withLoading } from '../../core/ui'
import {
  accessTo,
  joinCourse,
  membersOf,
  ownRating,
  rateCourse,
  refreshCourses,
} from '../../data/content/classes'
import { loadCourseTopics } from '../../data/content/topics'
import { watchCommentCount } from '../../data/people/comment-counts'
import { talkAbout } from '../../data/people/talk'
import { Activity } from '../../frame/activity'
import { openTopic } from '../../frame/open-topic'
import { fill } from '../../widgets/tell'
import { CourseView } from './course-view'

/** The last selected tab, for when the learner comes back to this place. */
const lastTabs = new WeakMap<Place, number>()

/** Shows a course and lets the learner join it. */
export class CourseActivity extends Activity<'course'> {
  readonly view = new CourseView()

  /**
   * openLists() reads the view's course, so show() comes first. The tab left last wins over the
   * one that the place asks for: a remembered 0 is kept even if place.tab is 2, since ?? passes
   * over only null and undefined.
   */
  constructor(place: Place<'course'>) {
    super(place)
    borrowAppId(place.course.id!, this.signal)
    this.view.selected = lastTabs.get(place) ?? place.tab ?? 0
    this.show(place.course)
    this.openLists()
  }

  protected override bindEvents() {
    super.bindEvents()
    this.when('tab-selected', position => lastTabs.set(this.place, position))
    this.when('join', () => this.join())
    this.when('rate', stars => this.rate(stars))
    this.when('practice-topic', topic => openTopic(topic, this.place))
    this.when('about-topic', topic => this.openDetail(topic))
    this.when('person', person => person.userId !== userId() && panels.person(person))
    const count = (commentCount: number) => fill(this.view, { commentCount })
    watchCommentCount(this.place.course.id!, count, this.signal)
    this.onOtherData(() => {
      this.openLists()
      return this.reload()
    })
  }

  /**
   * The page is marked ready before the lessons are there, so it doesn't wait for them.
   */
  protected override async loadData() {
    const { course } = this.view
    this.show(course)
    this.view.state = 'ready'
    this.refresh().catch(console.warn)
    this.view.lessons = await loadCourseTopics(course.lessonIds)
  }

  private show(course: Course) {
    fill(this.view, { course, heading: course.name, access: accessTo(course) })
  }

  /**
   * The learner's own rating loads alongside, and its failure is only logged, so it can't hold up
   * the refresh of the course. If no course comes back, the shown one stays.
   */
  private async refresh() {
    const rated = ownRating(this.view.course).then(stars => {
      this.view.ownStars = stars
    })
    rated.catch(console.warn)
    const [course] = await refreshCourses([this.view.course])
    if (course && !this.signal.aborted) this.show(course)
  }

  /** Creates the lists of comments and members, which depend on the signed-in learner. */
  private openLists() {
    const { course } = this.view
    // The list also loads while another tab is open.
    const tellMore = (count: number) =>
      this.view.showsMembers && ui.toast(text('membersLoaded', count))
    const members = membersOf(course, tellMore)
    fill(this.view, { members, talk: talkAbout({ parentId: course.id!, type: TalkType.item }) })
  }

  private openDetail(topic: Topic) {
    goTo({ name: 'topic', topic, parent: topic, previous: this.place })
  }

  /**
   * Access is read after ensureAccount(), so it reflects the state once that step is done. Full
   * access ends silently. show() must run before the toast, which picks its text from view.access:
   * full access means joined, anything else that a request was sent.
   */
  private async join() {
    if (!(await ensureAccount())) return
    const { course } = this.view
    const access = accessTo(course)
    if (access === Access.full) return
    if (access === Access.waiting) return ui.toast(text('awaitingApproval'))
    await attempt(async () => {
      this.show(await withLoading(() => joinCourse(course)))
      ui.toast(text(this.view.access === Access.full ? 'classJoined' : 'joinRequestSent'))
      await this.view.members.reload()
    })
  }

  /**
   * The stars and the thanks follow only once rateCourse() has succeeded; if it rejects, the view
   * keeps its previous rating.
   */
  private rate(stars: number) {
    return attempt(async () => {
      this.show(await rateCourse(this.view.course, stars))
      this.view.ownStars = stars
      ui.toast(text('thanksForRating'))
    })
  }
}
