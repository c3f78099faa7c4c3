import { isListeningEdition } from '../../../shared/editions/config'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { goTo } from '../../core/places'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import { network } from '../../device/network'
import { sounds } from '../../device/sounds'
import { Activity } from '../../frame/activity'
import { questionCount } from '../../games/asking/prepare'
import { fill } from '../../widgets/tell'
import { IgnoredQuestions } from './ignored-questions'
import { StatisticsView } from './statistics-view'
import { type CardRef, pickCards, summarise } from './summary'

/**
 * Shows the learner's statistics. Questions answered right or wrong, and bookmarked ones, can be
 * practised.
 */
export class StatisticsActivity extends Activity<'statistics'> {
  readonly view = new StatisticsView()

  private hasRefreshed = false

  protected override bindEvents() {
    super.bindEvents()
    this.when('practise', cards => this.practise(cards))
    this.when('ignored', () => this.showIgnored())
    this.onOtherData()
  }

  protected override async loadData() {
    const { boxes, statistics } = learner()
    const [content, marks, skills] = await Promise.all([
      statistics.about('content'),
      boxes.allMarks(),
      isListeningEdition(appId()) ? statistics.about('skills') : undefined,
    ])
    fill(this.view, { summary: summarise(content, marks), skills })
    if (!this.hasRefreshed) void this.refresh()
  }

  /** Fetches the statistics of other devices. */
  private async refresh() {
    this.hasRefreshed = true
    if (!network.isOnline) return
    const { boxes, statistics } = learner()
    const ends = await Promise.allSettled([statistics.synchronise(), boxes.synchronise()])
    const hasNews = ends.some(end => end.status === 'fulfilled' && end.value)
    if (hasNews && !this.signal.aborted) await this.reload()
  }

  private practise(cards: readonly CardRef[]) {
    if (!cards.length) {
      sounds.play('SFX_Click.wav')
      return ui.toast(text('noData'))
    }
    sounds.play('SFX_Play.mp3')
    goTo({
      name: 'game',
      mode: 'practice',
      source: 'STATISTICS',
      cardIds: pickCards(cards, questionCount(settings())),
      previous: this.place,
    })
  }

  private async showIgnored() {
    await fill(new IgnoredQuestions(), { ignored: this.view.summary!.ignored }).show()
    await this.reload()
  }
}
