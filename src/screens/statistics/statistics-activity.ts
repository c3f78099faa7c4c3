/*
 * Gathers the learner's statistics on the device, shows them, and then looks for news from
 * elsewhere. loadData() fills the view from local data first; its first run also starts refresh(),
 * which reloads if something new has come. Tells from the view lead to a practice game or to the
 * dialog of ignored questions.
 */
import { isListeningEdition } from '../../../shared/editions/config'
import { SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { mostIds } from '../../../shared/wire/limits'
import { goTo } from '../../core/places'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import { loadCards } from '../../data/content/cards'
import { missingPacked } from '../../data/content/packed'
import { learner } from '../../data/learner/learner'
import { network } from '../../device/network'
import { sounds } from '../../device/sounds'
import { Activity } from '../../frame/activity'
import { questionCount } from '../../games/asking/options'
import { fill } from '../../widgets/tell'
import { IgnoredQuestions } from './ignored-questions'
import { StatisticsView } from './statistics-view'
import { type CardRef, contentIdsIn, pickCards, summarise, withoutMissing } from './summary'

/**
 * Shows the learner's statistics. Questions answered right or wrong, and bookmarked ones, can be
 * practised.
 */
export class StatisticsActivity extends Activity<'statistics'> {
  readonly view = new StatisticsView()

  /**
   * Since refresh() can end in a reload, this flag keeps loading and refreshing from setting each
   * other off again and again.
   */
  private hasRefreshed = false

  protected override bindEvents() {
    super.bindEvents()
    this.when('practise', cards => this.practise(cards))
    this.when('ignored', () => this.showIgnored())
    this.onOtherData()
  }

  protected override async loadData() {
    const { boxes, progress, statistics } = learner()
    // The reads don't depend on each other and run together. Skills are left undefined outside
    // listening editions.
    const [content, last, marks, skills] = await Promise.all([
      statistics.about('content'),
      progress.lastAnswers(),
      boxes.allMarks(),
      isListeningEdition() ? statistics.about('skills') : undefined,
    ])
    const all = summarise(content, last, marks)
    const missing = await missingPacked(contentIdsIn(all))
    // The view gets only cards that are present, while the missing ones are taken from the
    // untrimmed summary below.
    fill(this.view, { summary: withoutMissing(all, missing), skills })
    if (this.hasRefreshed) return
    // Keeps just the ids of bookmarked or ignored cards that are missing here; flatMap drops the
    // others through the empty array.
    const marked = [...all.bookmarks, ...all.ignored].flatMap(([, id]) =>
      missing.has(id) ? id : [],
    )
    // Not awaited, so the local figures appear without waiting for the network.
    void this.refresh(marked)
  }

  /** Fetches the statistics of other devices, and marked cards that only this device may lack. */
  private async refresh(missing: readonly Id[]) {
    // Set before the network check, so an offline start counts as the one attempt too.
    this.hasRefreshed = true
    if (!network.isOnline) return
    const { boxes, progress, statistics } = learner()
    // allSettled lets each part succeed or fail by itself. At most mostIds cards are requested;
    // later ones are left out.
    const ends = await Promise.allSettled([
      progress.synchronise(),
      statistics.synchronise(),
      boxes.synchronise(),
      loadCards(SourceCode.content, missing.slice(0, mostIds)).then(({ length }) => length > 0),
    ])
    // A part counts as news only if it succeeded with a truthy value, for the cards at least one
    // loaded.
    const hasNews = ends.some(end => end.status === 'fulfilled' && end.value)
    // The activity may have ended during the wait, and then nothing is reloaded.
    if (hasNews && !this.signal.aborted) await this.reload()
  }

  /**
   * An empty group gives a short message instead of a game without questions. Otherwise the number
   * of cards follows the learner's settings, and the current place goes along as previous.
   */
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
    // Needs a loaded summary. The reload after closing is unconditional, since questions may have
    // been brought back in the dialog.
    await fill(new IgnoredQuestions(), { ignored: this.view.summary!.ignored }).show()
    await this.reload()
  }
}
