import { css, html, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { repeat } from 'lit/directives/repeat.js'
import { newOwnId } from '../../../shared/basics/own-ids'
import {
  type CardDraft,
  type DraftSide,
  emptyDraft,
  emptySide,
  isEmptySide,
} from '../../../shared/learning/own-cards'
import { text } from '../../../shared/texts'
import type { Form } from '../../frame/kept-form'
import '../../widgets/controls/button'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/icon-button'
import '../../widgets/controls/text-field'
import '../../widgets/signs/icons'
import './side-editor'

/** What is kept of the editor. */
interface KeptDraft extends CardDraft {
  /** Cards that aren't stored yet, besides the one in the editor. */
  readonly others?: readonly CardDraft[]
}

/**
 * Edits one of the learner's cards. When adding cards (`repeats`), the next one can be typed while the
 * last one is being saved. A card that couldn't be saved is shown again.
 */
@customElement('app-card-editor')
export class CardEditor extends Dialog {
  override heading = text('addCard')
  @property({ attribute: false }) draft = emptyDraft
  @property({ attribute: false }) save!: (draft: CardDraft) => Promise<boolean>
  @property({ type: Boolean }) repeats = false
  keep?: Form['keep']

  @state() private isChecked = false
  @state() private isSaving = false

  private hasSaved = false
  /** Cards that are being saved while the next one is typed. */
  private readonly unsaved = new Set<CardDraft>()
  /** Resolves when all cards have been saved or have failed, also after the editor was closed. */
  saving: Promise<unknown> = Promise.resolve()
  /** Cards that couldn't be saved. They are shown again when the editor is empty. */
  private readonly refused: CardDraft[] = []
  private resuming?: Promise<void>

  protected override look = 'page' as const

  protected override updated(changed: PropertyValues<this>) {
    if (changed.get('draft')) this.keepTyped()
  }

  /** Saved cards also stay until they are stored, in case the app is closed before. */
  private keepTyped() {
    const typed = [this.draft, ...this.unsaved, ...this.refused].filter(draft => !isBlank(draft))
    const [first, ...others] = typed
    this.keep?.(first && { ...first, others })
  }

  /** Shows what was typed when the app was closed, one card after the other. `isStored` tells which ones were saved. */
  resume(isStored: (draft: CardDraft) => Promise<boolean>) {
    // The second tap of a double tap comes before the editor is open.
    this.resuming ??= this.findUnsaved(isStored).finally(() => {
      this.resuming = undefined
    })
    return this.resuming
  }

  private async findUnsaved(isStored: (draft: CardDraft) => Promise<boolean>) {
    const { others = [], ...draft } = this.draft as KeptDraft
    const open: CardDraft[] = []
    for (const typed of [draft, ...others]) {
      if (!isBlank(typed) && !(await isStored(typed))) open.push(typed)
    }
    this.draft = open.shift() ?? this.refused.shift() ?? emptyDraft
    this.refused.push(...open)
  }

  protected override content() {
    const { draft, isChecked } = this
    const { front, back, wrong } = draft
    const missing = (side: DraftSide, message: string) =>
      isChecked && isEmptySide(side) ? message : ''
    return html`<div class="fields">
      <app-side-editor
        autofocus
        paper="question"
        label=${text('question')}
        .side=${front}
        .error=${missing(front, text('noQuestion'))}
        @side=${({ detail }: CustomEvent<DraftSide>) => this.change({ front: detail })}
      ></app-side-editor>
      <app-side-editor
        paper="answer"
        label=${text('answer')}
        .side=${back}
        .error=${missing(back, text('noCorrectAnswer'))}
        @side=${({ detail }: CustomEvent<DraftSide>) => this.change({ back: detail })}
      ></app-side-editor>
      <div class="wrong">
        ${repeat(wrong, firstOf, (side, position) => this.wrongAnswer(side, position))}
        <button class="add" @click=${this.addWrong}><app-icon name="add"></app-icon>${text('addWrongAnswers')}</button>
      </div>
      <app-text-field
        class="explanation"
        rows="1"
        placeholder=${text('explanation')}
        .value=${draft.hint}
        @input=${(event: Event) => this.change({ hint: (event.target as HTMLInputElement).value })}
      ></app-text-field>
    </div>`
  }

  private wrongAnswer(side: DraftSide, position: number) {
    const first = firstOf(side)
    const isOther = (other: DraftSide) => firstOf(other) !== first
    const replace = ({ detail }: CustomEvent<DraftSide>) => {
      firsts.set(detail, first)
      this.change({ wrong: this.draft.wrong.map(other => (isOther(other) ? other : detail)) })
    }
    return html`<app-side-editor
      silent
      label="${text('wrongAnswer')} ${position + 1}"
      .side=${side}
      @side=${replace}
    >
      <app-icon-button
        icon="delete"
        label=${text('delete')}
        @click=${() => this.change({ wrong: this.draft.wrong.filter(isOther) })}
      ></app-icon-button>
    </app-side-editor>`
  }

  protected override footer() {
    return html`<app-button
      icon="save"
      .state=${this.isSaving ? 'busy' : 'idle'}
      @click=${this.submit}
      >${text('save')}</app-button
    >`
  }

  private change(change: Partial<CardDraft>) {
    const id = this.repeats ? { id: newOwnId() } : {}
    this.draft = { ...id, ...this.draft, ...change }
  }

  private async addWrong() {
    this.change({ wrong: [...this.draft.wrong, { ...emptySide }] })
    await this.updateComplete
    this.sides[this.sides.length - 1]?.focus()
  }

  private submit() {
    this.saving = Promise.all([this.saving, this.checkAndSave()])
  }

  private async checkAndSave() {
    await Promise.all([...this.sides].map(side => side.ready))
    const { front, back } = this.draft
    // This was a double tap: the first one has already saved the card.
    if (this.hasSaved && isBlank(this.draft)) return this.sides[0]?.focus()
    this.isChecked = isEmptySide(front) || isEmptySide(back)
    if (this.isChecked) return this.sides[isEmptySide(front) ? 0 : 1]?.focus()
    return this.repeats ? this.saveAndGoOn(this.draft) : this.saveAndClose(this.draft)
  }

  private async saveAndClose(draft: CardDraft) {
    if (this.isSaving) return
    this.isSaving = true
    const isSaved = await this.save(draft)
    this.isSaving = false
    if (isSaved) this.hide()
  }

  private async saveAndGoOn(draft: CardDraft) {
    this.hasSaved = true
    this.unsaved.add(draft)
    this.draft = this.refused.shift() ?? emptyDraft
    this.sides[0]?.focus()
    // Doesn't wait for earlier cards, which may still be on their way to the service.
    const isSaved = await this.save(draft)
    this.unsaved.delete(draft)
    if (!isSaved && isBlank(this.draft)) this.draft = draft
    else if (!isSaved) this.refused.push(draft)
    this.keepTyped()
  }

  private get sides() {
    return this.renderRoot.querySelectorAll('app-side-editor')
  }

  static override styles = [
    Dialog.styles,
    css`
      dialog {
        --page-width: var(--cards-width);
      }
      .fields {
        display: grid;
        grid-template-columns: repeat(var(--card-columns), minmax(0, 1fr));
        gap: var(--space-4) var(--column-gap);
        min-height: 100%;
      }
      /* Cards as high as the screen, but not as a poster. */
      @media (min-width: 44rem) and (min-height: 40rem), (min-width: 62rem) {
        .fields {
          grid-template-rows: minmax(min-content, 36rem);
          align-content: start;
        }
      }
      /* Both sides are in sight on a phone on its side. One that stands may be as low with its keyboard open. */
      @media (max-height: 30rem) and (min-width: 34rem) {
        .fields {
          --card-columns: 2;
          --least-side: 8rem;
        }
      }
      .wrong {
        display: grid;
        align-content: start;
        gap: var(--space-4);
      }
      .add {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        min-height: 48px;
        padding: 0 var(--space-4);
        border: 2px dashed var(--subject-deep);
        border-radius: var(--radius-m);
        color: var(--color-action);
        font-weight: var(--weight-bold);
        line-height: var(--line-tight);
      }
      .add:active {
        background: var(--subject-soft);
      }
      @container (min-width: 62rem) {
        .page .content {
          padding-block: var(--space-5);
        }
        .page footer {
          justify-content: end;
        }
        footer app-button {
          flex: 0 1 22rem;
        }
      }
    `,
  ]
}

/**
 * What each wrong answer was at first. It keeps its editor, which may still await a picture when another answer is
 * deleted.
 */
const firsts = new WeakMap<DraftSide, DraftSide>()
const firstOf = (side: DraftSide) => firsts.get(side) ?? side

const isBlank = ({ front, back, wrong, hint }: CardDraft) =>
  !hint.trim() && [front, back, ...wrong].every(isEmptySide)

declare global {
  interface HTMLElementTagNameMap {
    'app-card-editor': CardEditor
  }
}
