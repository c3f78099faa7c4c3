/*
 * Connects a lesson with its view. The constructor fills in what the topic already carries,
 * `bindEvents` turns events of the view into navigation, and `loadData` fetches the rest. Video
 * and documents reach the view on their own; practice topics and the next lesson arrive together.
 */
import { parseAddress } from '../../../shared/basics/address'
import { AppConstants } from '../../../shared/basics/constants'
import type { DocumentInfo } from '../../../shared/records'
import { TalkType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { goTo, type Place } from '../../core/places'
import { ui } from '../../core/ui'
import { loadCourse, loadDocuments, visitLesson } from '../../data/content/classes'
import { loadCourseTopics, loadLessonTopics } from '../../data/content/topics'
import { addVideos } from '../../data/content/videos'
import { watchCommentCount } from '../../data/people/comment-counts'
import { talkAbout } from '../../data/people/talk'
import { Activity } from '../../frame/activity'
import { openTopic } from '../../frame/open-topic'
import { fill } from '../../widgets/tell'
import { LessonView } from './lesson-view'

/** Shows a lesson and records the visit. Practice and the next lesson can be started from here. */
export class LessonActivity extends Activity<'lesson'> {
  readonly view = new LessonView()

  constructor(place: Place<'lesson'>) {
    super(place)
    const { description, documentIds, name } = place.topic
    // The count comes from the ids, so the view can offer the documents page before the documents
    // themselves are loaded.
    fill(this.view, { heading: name, description, documentCount: documentIds.length })
  }

  protected override bindEvents() {
    super.bindEvents()
    const { place } = this
    this.when('practice-topic', topic => openTopic(topic, place))
    this.when('about-topic', topic =>
      goTo({ name: 'topic', topic, parent: topic, previous: place }),
    )
    this.when('document', openDocument)
    // Back leads to the course from the next lesson, too.
    this.when('next', topic => goTo({ name: 'lesson', topic, previous: place.previous }))
    const count = (commentCount: number) => fill(this.view, { commentCount })
    watchCommentCount(place.topic.id!, count, this.signal)
    this.onOtherData()
  }

  /**
   * Marks the view as ready before waiting for anything, so the lesson can be read meanwhile.
   */
  protected override async loadData() {
    const { topic } = this.place
    const talk = talkAbout({ parentId: topic.id!, type: TalkType.item })
    fill(this.view, { talk, state: 'ready' })
    // Not awaited, so a slow video delays nothing else. The scenario is read from the topic only
    // after the promise is fulfilled.
    void addVideos([topic]).then(() => fill(this.view, { video: topic.videoScenario }))
    // A visit that could not be recorded is only logged and does not disturb the reading.
    visitLesson(topic).catch(console.error)
    // The three run side by side. The third has no result to collect, because `listDocuments`
    // writes to the view itself.
    const [topics, next] = await Promise.all([
      loadLessonTopics(topic),
      this.findNext(),
      this.listDocuments(),
    ])
    fill(this.view, { topics, next })
  }

  private async findNext() {
    const { courseId, id } = this.place.topic
    const course = courseId && (await loadCourse(courseId))
    if (!course) return undefined
    const lessons = await loadCourseTopics(course.lessonIds)
    // With lessons 7, 8 and 9, lesson 8 has index 1, so index 2 gives 9. After the last lesson the
    // index is past the end and gives undefined.
    return lessons[lessons.findIndex(lesson => lesson.id === id) + 1]
  }

  /** If this fails, the lesson is shown without documents. */
  private async listDocuments() {
    const { topic } = this.place
    if (!topic.documentIds.length) return
    // Clears the mark of an earlier failure, which would otherwise keep hiding the list.
    this.view.documentsFailed = false
    try {
      this.view.documents = await loadDocuments(topic)
    } catch (error) {
      console.warn(error)
      this.view.documentsFailed = true
    }
  }
}

/** Opens the file outside the app. */
function openDocument({ url }: DocumentInfo) {
  // Makes the service address absolute first, as it serves as the base for the document's address.
  const service = new URL(AppConstants.serviceBaseUrl, location.href)
  const address = parseAddress(url, service.href)
  if (address && /^https?:$/.test(address.protocol)) window.open(address, '_blank', 'noopener')
  else ui.toast(text('errorOccurred'))
}
