/*
 * Opens one folder as a place of its own, with a single shelf that the inherited code fills and
 * updates. The constructor shows what is known at once, then `loadData` brings the current topics.
 */
import { hasExamScore } from '../../../shared/learning/exam-scores'
import { isTask } from '../../../shared/learning/topics'
import { TopicType } from '../../../shared/records/codes'
import { appId } from '../../core/edition'
import type { Place } from '../../core/places'
import { FolderView } from './folder-view'
import { changeStudyOptions } from './study-options'
import { foldersWithOwnOnly, TopicListActivity } from './topic-list-activity'

/** Lists the topics in a folder. Each level of the tree is a separate place. */
export class FolderActivity extends TopicListActivity<'folder'> {
  readonly view = new FolderView()

  constructor(place: Place<'folder'>) {
    super(place)
    const { topic } = place
    this.view.heading = topic.name
    // The topics are already known from the list that led here.
    const { childTopics } = topic
    // The known child topics are the unfiltered ones. With the filter on, or without any, `topics`
    // stays undefined, so the list shows placeholders until `fill` is done.
    const onlyMine = foldersWithOwnOnly().has(topic.id!)
    const isKnown = childTopics.length > 0 && !onlyMine
    this.view.shelves = [{ folder: topic, onlyMine, topics: isKnown ? childTopics : undefined }]
    this.view.hasOptions = !isTask(topic)
  }

  protected override bindEvents() {
    super.bindEvents()
    // Only the options dialog needs this, to leave out the choice of games.
    const isTest = this.place.topic.type === TopicType.tests && hasExamScore(appId())
    this.when('options', () => changeStudyOptions({ isTest }))
    this.onOtherData()
  }

  protected override async loadData() {
    await Promise.all([this.hideOldProgress(), this.fill(this.shelf)])
  }
}
