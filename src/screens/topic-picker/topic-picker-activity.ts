/*
 * Loads the root topics, leaves out those of the own type and lists the rest by name, with a check
 * mark at the one whose id is the current app id. A tap travels from the list item to the activity
 * as `pick`, and the activity then chooses that topic's id and name and goes home.
 */
import { html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { isOwn } from '../../../shared/learning/topics'
import type { Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { appId, chooseAppId } from '../../core/edition'
import { goTo } from '../../core/places'
import { LoadOnce } from '../../data/sync/load-once'
import { Activity } from '../../frame/activity'
import { View } from '../../frame/view'
import { call } from '../../remote'
import { list } from '../../widgets/layout/list'
import '../../widgets/layout/list-item'
import '../../widgets/layout/message'
import { tell } from '../../widgets/tell'
import '../../widgets/signs/icons'

/** The root topics of all editions. */
const roots = new LoadOnce((parentId: Id) =>
  call(
    'getTopics',
    { ownerId: '', parentId, since: -1 },
    { retries: 1, loading: false, online: true },
  ),
)

@customElement('app-topic-picker')
class TopicPickerView extends View {
  declare readonly tells: View['tells'] & { pick: Topic }

  @property({ attribute: false }) topics: readonly Topic[] = []

  override heading = text('topicPicker')

  protected override content() {
    // This is also the case until `loadData` has assigned the topics.
    if (!this.topics.length) return html`<app-empty></app-empty>`
    return html`<div class="list" role="list">
      ${this.topics.map(
        topic => html`<app-list-item
          icon="folder"
          heading=${topic.name}
          @click=${() => tell(this, 'pick', topic)}
          >${
            topic.id === appId() ? html`<app-icon slot="end" name="check"></app-icon>` : nothing
          }</app-list-item
        >`,
      )}
    </div>`
  }

  static override styles = [View.styles, list]
}

/** Lets an administrator switch to another edition's content until the app is closed. */
export class TopicPickerActivity extends Activity<'topicPicker'> {
  readonly view = new TopicPickerView()

  protected override bindEvents() {
    super.bindEvents()
    this.when('pick', ({ id, name }) => {
      // The id is chosen before the home place is opened, so that home doesn't start with the
      // previous one.
      chooseAppId(id!, name)
      goTo({ name: 'home' })
    })
  }

  /**
   * `roots` belongs to the module and not to the activity, so a picker that is opened again uses
   * the same `LoadOnce`.
   */
  protected override async loadData() {
    // Categories of courses are stored beside the roots, with the type of own topics.
    const topics = (await roots.get('-1')).filter(topic => !isOwn(topic))
    // `localeCompare` follows the language rules of the device, so "apple" comes before "Zebra". A
    // plain comparison would put all capital letters first.
    this.view.topics = topics.toSorted((a, b) => a.name.localeCompare(b.name))
  }
}
