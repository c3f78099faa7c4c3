import { goTo, hasPlace, type Place } from '../../core/places'
import { isLoggedIn } from '../../core/session'
import { isOwn, isTask } from '../../model/topics'
import { CategoryView } from './category-view'
import { changeStudyOptions } from './study-options'
import { TopicListActivity } from './topic-list-activity'

/** Lists what lies in a topic; each level of the tree is a place of its own. */
export class CategoryActivity extends TopicListActivity<'category'> {
  readonly view = new CategoryView()

  constructor(place: Place<'category'>) {
    super(place)
    const { topic } = place
    this.view.heading = topic.name
    // The list that led here knew them already.
    const { childrentTopics } = topic
    this.view.shelves = [
      { folder: topic, topics: childrentTopics.length ? childrentTopics : undefined },
    ]
    this.view.hasDetail = hasPlace('aboutTopic')
    this.view.hasOptions = !isTask(topic)
  }

  protected override bindEvents() {
    super.bindEvents()
    this.when('options', changeStudyOptions)
    this.when('import', () => goTo({ name: 'import', action: 'import', previous: this.place }))
    this.onOtherData()
  }

  protected override async loadData() {
    this.view.hasImport = hasPlace('import') && isLoggedIn() && isOwn(this.place.topic)
    await this.fill(this.shelf)
  }
}
