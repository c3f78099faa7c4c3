import { html, type LitElement, nothing, type ReactiveController } from 'lit'
import { discussedAs } from '../../../shared/learning/own-cards'
import type { Question } from '../../../shared/questions/kinds/kinds'
import { cardsOf } from '../../../shared/questions/parts/question'
import { GameType, SourceCode, TalkType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { type CardMarks, loadMarks, loadNote } from '../../data/study/card-facts'
import '../../widgets/controls/icon-button'
import { tell } from '../../widgets/tell'
import { ignoreCard, toggleBookmark, writeNote } from './card-tools'
import { shareQuestion } from './share-question'

interface Kept {
  readonly marks: CardMarks
  readonly note: string
  readonly comments: number
}

const nothingYet: Kept = { marks: { bookmarked: false, ignored: false }, note: '', comments: 0 }

/**
 * Loads the bookmark, note and comment count of the card shown in an element, and renders the buttons
 * to change them. The element fires `ignored` when the learner hides the question for good.
 */
export class CardPanel implements ReactiveController {
  private question?: Question
  private kept = nothingYet
  private life = new AbortController()

  constructor(private readonly host: LitElement & { readonly tells: { ignored: undefined } }) {
    host.addController(this)
  }

  hostDisconnected() {
    this.life.abort()
  }

  get note() {
    return this.kept.note
  }

  /** Whether the question asks a single card. Otherwise there are no marks and notes. */
  get isAlone() {
    return this.question !== undefined && cardsOf(this.question).length === 1
  }

  private get card() {
    return this.question!.card
  }

  /** The learner's own card, which they can correct themselves, so there is no report button. */
  private get isOwn() {
    return this.card.database === SourceCode.own
  }

  show(question: Question) {
    if (question === this.question) return
    this.life.abort()
    this.life = new AbortController()
    this.question = question
    this.kept = nothingYet
    if (!this.isAlone) return
    const { card } = question
    void this.keep('marks', loadMarks(card))
    void this.keep('note', loadNote(card))
    this.countComments(discussedAs(card), this.life.signal).catch(console.warn)
  }

  /** Comments need a network anyway, so the first question doesn't wait for this part. */
  private async countComments(itemId: Id, signal: AbortSignal) {
    const { watchCommentCount } = await import('../../data/people/comment-counts')
    if (signal.aborted) return
    watchCommentCount(itemId, comments => this.keep('comments', comments), signal)
  }

  /** Stores a loaded value, unless another question is shown by now. */
  private async keep<K extends keyof Kept>(name: K, coming: Kept[K] | Promise<Kept[K]>) {
    const { question } = this
    const value = await coming
    if (question !== this.question) return
    this.kept = { ...this.kept, [name]: value }
    this.host.requestUpdate()
  }

  bookmark() {
    const { marks } = this.kept
    const { bookmarked } = marks
    return html`<app-icon-button
      icon="bookmark"
      label=${text(bookmarked ? 'unbookmark' : 'bookmark')}
      .pressed=${bookmarked}
      @click=${() => this.keep('marks', toggleBookmark(this.card, marks))}
    ></app-icon-button>`
  }

  /** All buttons, for questions that aren't part of a running game. */
  row() {
    return html`<div class="actions">${this.isAlone ? this.bookmark() : nothing}${this.buttons()}</div>`
  }

  buttons() {
    return html`${this.isAlone ? this.own() : nothing}
      ${
        this.question!.gameType === GameType.matching
          ? html`<app-icon-button icon="memory" label=${text('gameMemory')} @click=${this.playMemory}></app-icon-button>`
          : nothing
      }
      ${
        this.isOwn
          ? nothing
          : html`<app-icon-button icon="share" label=${text('share')} @click=${this.share}></app-icon-button>`
      }`
  }

  private readonly share = () =>
    shareQuestion(this.question!, this.host.renderRoot.querySelector('app-question'))

  /** Asks the same pairs again, with their tiles face down. */
  private readonly playMemory = () => {
    const ids = cardsOf(this.question!).map(({ id }) => id!)
    panels.sharedQuestion(new Map([[this.card.database, ids]]), GameType.memory)
  }

  private own() {
    const { comments, marks, note } = this.kept
    return html`<app-icon-button icon="note" label=${text('note')} @click=${() => this.keep('note', writeNote(this.card, note))}></app-icon-button>
      ${
        marks.ignored
          ? nothing
          : html`<app-icon-button icon="hide" label=${text('ignore')} @click=${this.ignore}></app-icon-button>`
      }
      <app-icon-button icon="discussion" label=${text('discussion')} .count=${comments} @click=${() => panels.discussion(discussedAs(this.card), TalkType.card)}></app-icon-button>
      ${
        this.isOwn
          ? nothing
          : html`<app-icon-button icon="report" label=${text('reportIssues')} @click=${() => panels.report(this.card.id!)}></app-icon-button>`
      }`
  }

  private readonly ignore = async () => {
    const { question } = this
    await this.keep('marks', ignoreCard(this.card, this.kept.marks))
    if (question === this.question && this.kept.marks.ignored) tell(this.host, 'ignored')
  }
}
