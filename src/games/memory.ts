/*
 * Holds the cards, boxes, progress and notes of one learner in maps, where a game would otherwise
 * need a database. The constructor sorts the cards into boxes by parent, the load methods read the
 * maps, and `save` puts the changes of a game back into them. Many objects are handed out without
 * a copy, so changing a loaded one can change what is stored.
 */
import { useSettings } from '../core/settings'
import { newBoxes, toggleBookmark, toggleIgnored } from '../model/boxes'
import { boxNumOf } from '../model/cards'
import { Day } from '../model/day'
import type { Id } from '../model/fields'
import {
  type Card,
  type CardDaily,
  type CardProgress,
  type CardUserStatistic,
  type MyCardData,
  Profile,
  type Topic,
  type TopicHistory,
  type UserSetting,
} from '../model/records'
import { newUserSetting } from '../model/settings'
import { withStatistic } from '../model/statistics'
import type { CardMarks, GameChanges, GameData, GameLog, Learner } from './data'

/** A learner without a database, for tests and for trying a screen on its own. */
export class MemoryGameData implements GameData {
  readonly progress = new Map<Id, CardProgress>()
  readonly boxes = new Map<Id, MyCardData>()
  /**
   * The key is the number that `Day.start` gives for the date, so `loadDays` has to be asked with
   * such numbers.
   */
  readonly days = new Map<number, CardDaily>()
  readonly statistics = new Map<Id, CardUserStatistic>()
  readonly histories: TopicHistory[] = []
  readonly notes = new Map<Id, string>()
  profile = Profile.create({ userId: 'u', topicId: '7' })
  log?: GameLog

  constructor(
    readonly cards: readonly Card[],
    readonly topic: Topic,
    readonly setting = newUserSetting('u', false),
  ) {
    // Every card starts in box 0 of its parent. Cards a and b of parent 1 and c of parent 2 give
    // two entries, with [a, b] and [c].
    for (const card of cards) {
      const parentId = card.parentId!
      const box = this.boxes.get(parentId) ?? newBoxes('u', parentId, '7', 0)
      box.allCardIds.push(card.id!)
      box.cardBox0.push(card.id!)
      this.boxes.set(parentId, box)
    }
  }

  async loadCards() {
    // The copy leaves the given card as it was. Progress from the map replaces the card's own,
    // even if there is none yet.
    return this.cards.map(card => ({ ...card, progress: this.progress.get(card.id!) }))
  }

  async loadLenders(cards: readonly Card[]) {
    // Each parent gets its own array of all the cards, those of the parent included.
    return new Map(cards.map(({ parentId }) => [parentId!, [...this.cards]]))
  }

  async loadStatistics() {
    return new Map()
  }

  async saveSettings(setting: UserSetting) {
    useSettings(setting)
  }

  async loadBoxes() {
    return [...this.boxes.values()]
  }

  async loadMarks(card: Card) {
    // Without boxes for the parent, both marks are false.
    const { cardBookmarks = [], cardIgnores = [] } = this.boxes.get(card.parentId!) ?? {}
    return { bookmarked: cardBookmarks.includes(card.id!), ignored: cardIgnores.includes(card.id!) }
  }

  async toggleMark(card: Card, mark: keyof CardMarks) {
    const toggle = mark === 'bookmarked' ? toggleBookmark : toggleIgnored
    // Needs a card whose parent already has boxes.
    const boxes = this.boxes.get(card.parentId!)!
    this.boxes.set(card.parentId!, toggle(boxes, card.id!, boxNumOf(card)))
  }

  async loadNote(card: Card) {
    return this.notes.get(card.id!) ?? ''
  }

  async saveNote(card: Card, note: string) {
    this.notes.set(card.id!, note)
  }

  async loadLearner(): Promise<Learner> {
    return {
      userName: 'Ann',
      settings: this.setting,
      progress: new Map(this.progress),
      topics: [{ topic: this.topic, parentIds: [...this.boxes.keys()] }],
      boxes: [...this.boxes.values()],
      profile: this.profile,
    }
  }

  async loadDays(days: readonly number[]) {
    // Days without an entry are left out, so the result can be shorter than the list: asking for
    // three days with one stored gives one.
    return days.flatMap(day => this.days.get(day) ?? [])
  }

  async save(changes: GameChanges) {
    for (const one of changes.progress) this.progress.set(one.cardId!, one)
    for (const one of changes.boxes) this.boxes.set(one.topicId!, one)
    for (const one of changes.days) this.days.set(Day.start(one.date), one)
    // Counts are added to the earlier total of the topic, while progress, boxes and days replace
    // what was there.
    for (const one of changes.counted) {
      const total = this.statistics.get(one.topicId!)
      this.statistics.set(one.topicId!, total ? withStatistic(total, one) : one)
    }
    for (const one of changes.topics) this.topic.progress = one
    this.histories.push(...changes.histories)
    this.profile = changes.profile
  }

  async keepLog(log: GameLog | undefined) {
    // The copy keeps later changes of the running log out of the kept one. It also turns dates
    // into strings, as JSON does. Passing undefined clears the log.
    this.log = log && JSON.parse(JSON.stringify(log))
  }

  async keptLog() {
    return this.log
  }
}
