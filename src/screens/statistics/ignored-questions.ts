/*
 * A dialog that loads the ignored questions once it is open and lists them, each with a menu for
 * bringing it back. What it shows follows from hasFailed and cards: a failure with a retry, dots
 * while loading, a note when empty, or the list. A question that was brought back leaves cards,
 * while ignored stays as it was given.
 */
import { html } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { Card } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { loadGameCards } from '../../data/content/cards'
import { loadMarks } from '../../data/study/card-facts'
import { bringBack } from '../../games/feedback/card-tools'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/signs/dots'
import '../../widgets/layout/message'
import { chooseOption } from '../../widgets/dialogs/option-sheet'
import '../topic/question-list'
import { showQuestion } from '../topic/show-question'
import { type CardRef, pickCards } from './summary'

/** The questions that the learner chose to ignore. They can be restored here. */
@customElement('app-ignored-questions')
export class IgnoredQuestions extends Dialog {
  @property({ attribute: false }) ignored: readonly CardRef[] = []
  /**
   * Undefined means still loading, an empty array means there is nothing to show.
   */
  @state() private cards?: readonly Card[]
  @state() private hasFailed = false

  override heading = text('ignoredQuestions')
  protected override look = 'page' as const

  /**
   * By now the dots are on the screen and ignored has been set. load() catches its own errors, so
   * its promise can be dropped.
   */
  protected override firstUpdated() {
    void this.load()
  }

  private async load() {
    // Brings the dots back on a retry, since cards is still undefined after a failed load.
    this.hasFailed = false
    try {
      const cardIds = pickCards(this.ignored, 0)
      this.cards = await loadGameCards(
        { mode: 'practice', source: 'STATISTICS', cardIds },
        this.ignored.length,
      )
    } catch (error) {
      console.error(error)
      this.hasFailed = true
    }
  }

  protected override content() {
    const { cards } = this
    // Has to come before the check of cards, which is undefined after a failure too. Lit calls the
    // listener with the component as this, so load needs no binding.
    if (this.hasFailed) return html`<app-failed @retry=${this.load}></app-failed>`
    if (!cards) return html`<app-dots></app-dots>`
    if (!cards.length) return html`<app-empty .text=${text('emptyIgnored')}></app-empty>`
    return html`<app-question-list
      .ids=${cards.map(({ id }) => id!)}
      .cards=${new Map(cards.map(card => [card.id!, card]))}
      @question=${({ detail }: CustomEvent<Card>) => showQuestion(detail)}
      @question-menu=${({ detail }: CustomEvent<Card>) => this.openMenu(detail)}
    ></app-question-list>`
  }

  private async openMenu(card: Card) {
    const options = [{ icon: 'show' as const, label: text('bringBack') }]
    // There is only one option, so any answer but undefined means bringing back.
    if ((await chooseOption({ title: text('question'), options })) === undefined) return
    await bringBack(card, await loadMarks(card))
    // The marks are read again, so the question leaves the list only if it is really no longer
    // ignored.
    const { ignored } = await loadMarks(card)
    // Assigns a new array, because changing the old one in place would not make Lit render.
    if (!ignored) this.cards = this.cards?.filter(({ id }) => id !== card.id)
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-ignored-questions': IgnoredQuestions
  }
}
