/*
 * Loads courses, news and categories for the classes screen and decides which courses are visible.
 * list() fills the fields and the view from the loaded data, refresh() brings in newer data
 * afterwards, and both lead to show(), which does the filtering and sorting. Search words and the
 * chosen category are kept outside the view, so their events just update them and call show()
 * again.
 */
import { Access, isPublished } from '../../../shared/people/classes'
import type { Course } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { goTo, type Place } from '../../core/places'
import {
  accessTo,
  fetchClasses,
  loadCourses,
  loadNews,
  refreshCourses,
} from '../../data/content/classes'
import { loadCourseCategories } from '../../data/content/topics'
import { Activity } from '../../frame/activity'
import { fill } from '../../widgets/tell'
import { ClassesView } from './classes-view'

interface Category {
  /** Positions change when the learner joins the first course, so the selection is kept by id. */
  id: string
  name: string
  has(course: Course): boolean
}

/** The last shown category, for when the learner comes back to this place. */
const lastCategories = new WeakMap<Place, string>()

const isJoined = (course: Course) => accessTo(course) === Access.full
/** Includes courses that the learner asked to join. */
const isMine = (course: Course) => accessTo(course) !== Access.none

/** Shows all courses and news. */
export class ClassesActivity extends Activity<'classes'> {
  readonly view = new ClassesView()

  private courses: readonly Course[] = []
  private categories: readonly Category[] = []
  private words = ''

  protected override bindEvents() {
    super.bindEvents()
    const previous = this.place
    this.when('course', course => goTo({ name: 'course', course, previous }))
    this.when('article', news => goTo({ name: 'news', news, previous }))
    this.when('all-news', () => goTo({ name: 'newsList', previous }))
    this.when('refresh', refresh => refresh.until(this.refresh()))
    this.when('search', words => {
      this.words = words.trim().toLowerCase()
      this.show()
    })
    // The view reports a position among the names it was given. As list() takes those names from
    // this.categories in the same order, the position fits here too.
    this.when('category', position => {
      lastCategories.set(this.place, this.categories[position]!.id)
      this.show()
    })
    this.onOtherData()
  }

  /**
   * The refresh is not awaited, so the first list appears without waiting for it, and its failure
   * is only logged.
   */
  protected override async loadData() {
    await this.list()
    this.refresh().catch(console.warn)
  }

  private async list() {
    const [news, courses, categories] = await Promise.all([
      loadNews(),
      loadCourses(),
      loadCourseCategories(),
    ])
    this.courses = courses
    const mine = { id: 'mine', name: text('myCourses'), has: isMine }
    this.categories = [
      ...(courses.some(isMine) ? [mine] : []),
      { id: 'all', name: text('allCourses'), has: () => true },
      ...categories.map(({ id, name, childIds }) => ({
        id: id!,
        name,
        has: ({ id }: Course) => childIds.includes(id!),
      })),
    ]
    fill(this.view, { news, categories: this.categories.map(({ name }) => name) })
    this.show()
  }

  /** Fetches new courses and news, and the current numbers of members and ratings. */
  private async refresh() {
    // list() replaces this.courses, so it has to finish before those courses are refreshed.
    if (await fetchClasses()) await this.list()
    const courses = await refreshCourses(this.courses)
    if (this.signal.aborted) return
    this.courses = courses
    this.show()
  }

  /**
   * The category is looked up by id on each call. If 'all' was at position 0 and 'mine' is then
   * put before it, 'all' is found at 1 and stays selected. An unknown id gives -1, which becomes
   * 0, the first category.
   */
  private show() {
    const last = lastCategories.get(this.place)
    const position = Math.max(
      this.categories.findIndex(({ id }) => id === last),
      0,
    )
    const category = this.categories[position]
    if (category) lastCategories.set(this.place, category.id)
    const { words } = this
    // A search finds courses of all categories.
    const isWanted = (course: Course) =>
      words ? course.name.toLowerCase().includes(words) : category?.has(course)
    // Courses that aren't published stay visible to learners who joined them. filter() returns a
    // new array, so sort() leaves this.courses untouched.
    const courses = this.courses
      .filter(course => isPublished(course) || isJoined(course))
      .filter(isWanted)
      .sort((a, b) => a.name.localeCompare(b.name))
    fill(this.view, {
      courses,
      category: position,
      joined: new Set(courses.filter(isJoined)),
      isSearch: words !== '',
    })
  }
}
