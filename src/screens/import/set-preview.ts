/*
 * Fills a full-page dialog with the numbered cards of a set and lets the learner accept or refuse
 * it. `content` hands a listing and the function `row` to the list widget; the listing cuts its
 * pages from the cards that the set already holds. `row` turns a card into its question, answers,
 * explanations, sounds and pictures. The footer buttons end the dialog by passing `true` or
 * `false` to `hide`.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { mediaAddress, withPictures } from '../../../shared/basics/media'
import { faceText } from '../../../shared/learning/cards'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import { otherAnswers } from '../../../shared/questions/parts/sides'
import type { Card, Topic } from '../../../shared/records'
import { amount } from '../../../shared/texts'
import { Listing } from '../../data/sync/listing'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import type { IconName } from '../../widgets/signs/icons'
import '../../widgets/layout/listing'
import '../../widgets/media/markup'
import '../../widgets/media/picture'
import '../../widgets/media/sound'

/**
 * The number of cards in one slice of the listing.
 */
const pageSize = 50

/** Shows the cards of a set. Returns true if the learner chooses it, and false if they refuse it. */
@customElement('app-set-preview')
export class SetPreview extends Dialog<boolean> {
  /**
   * Must be assigned before the dialog renders, since both `content` and the listing read it
   * without a check.
   */
  @property({ attribute: false }) set!: Topic
  @property() action = ''
  /** The label of the button that refuses the set, if there is one. */
  @property() refusal = ''
  /**
   * Belongs to the accepting button only; the refusing one has no icon.
   */
  @property() icon: IconName = 'download'

  protected override look = 'page' as const
  protected override isText = true

  /**
   * Each item pairs a card with its position, counted from 1, which is both the number shown and
   * the key. Keys therefore stay distinct even if the same card occurs twice in the set.
   */
  private readonly cards = new Listing<[position: number, card: Card], number>({
    idOf: ([position]) => position,
    load: async (from = 0) => {
      // The cursor is the index of the first card in the slice. For 120 cards the slices start at
      // 0, 50 and 100.
      const { cards } = this.set
      const next = from + pageSize
      // `index` starts at 0 again in each slice, so `from` has to be added: the first card of the
      // second page gets 50 + 0 + 1 = 51.
      const items = cards
        .slice(from, next)
        .map((card, index): [number, Card] => [from + index + 1, card])
      // With 120 cards the last slice computes 150, which is not below 120, so no cursor is
      // returned. A set of exactly 50 cards ends after one page too, without an empty second one.
      return { items, next: next < cards.length ? next : undefined }
    },
  })

  protected override content() {
    const { description } = this.set
    return html`${description ? html`<p>${description}</p>` : ''}
      <app-listing card .listing=${this.cards} .row=${row}></app-listing>`
  }

  protected override footer() {
    return html`<app-button icon=${this.icon} @click=${() => this.hide(true)}>${this.action}</app-button>
      ${
        this.refusal
          ? html`<app-button look="secondary" @click=${() => this.hide(false)}>${this.refusal}</app-button>`
          : nothing
      }`
  }

  static override styles = [
    Dialog.styles,
    css`
      p {
        margin: 0 0 var(--space-4);
        color: var(--color-text-soft);
      }
      footer app-button {
        flex: 1;
      }
    `,
  ]
}

/** All else that learners read after an answer, or find in the card. */
const explanationsOf = (card: Card) =>
  [
    faceText(card.typeOfWord ?? ''),
    faceText(card.frontHint),
    faceText(card.backHint),
    ...otherAnswers(card),
    card.frontVideo,
    card.backVideo,
  ].filter(Boolean)

/**
 * Under the question come the right answer, then the wrong choices, each after a dash, then the
 * explanations in smaller type.
 */
function row([position, card]: [number, Card]) {
  const { front, back } = studyQuestion(card)
  // The Set draws a picture once if both sides use the same one, and the filter drops sides
  // without a picture.
  const images = new Set([front.image, back.image].filter(Boolean))
  return html`<div
    style="display: flex; gap: var(--space-3); padding: var(--space-3) var(--space-4); background: var(--color-surface)"
  >
    <small style="min-width: 1.5em; color: var(--color-text-soft)">${amount(position)}.</small>
    <div style="flex: 1; min-width: 0">
      <app-markup .text=${withPictures(front.text)}></app-markup>
      ${[back.text, ...card.multiChoices.map(wrong => `– ${wrong}`)].map(
        answer =>
          html`<app-markup style="color: var(--color-text-soft)" .text=${withPictures(answer)}></app-markup>`,
      )}
      ${explanationsOf(card).map(
        said =>
          html`<app-markup
            style="color: var(--color-text-soft); font-size: var(--text-s)"
            .text=${withPictures(said)}
          ></app-markup>`,
      )}
    </div>
    ${[front.sound, back.sound].map(sound => (sound ? html`<app-sound brief .heard=${{ sound }}></app-sound>` : nothing))}
    ${[...images].map(image => html`<app-picture quiet style="width: 48px" .src=${mediaAddress(image)}></app-picture>`)}
  </div>`
}

declare global {
  interface HTMLElementTagNameMap {
    'app-set-preview': SetPreview
  }
}
