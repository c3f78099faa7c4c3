import {
  type CardDraft,
  correctionOf,
  languagesOf,
  languageTag,
  withDraft,
} from '../../../shared/learning/own-cards'
import { Card, type Topic } from '../../../shared/records'
import { TopicStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { isLoggedIn } from '../../core/session'
import { attempt, ui, withLoading } from '../../core/ui'
import { canBeShared, shareOwnTopic } from '../../data/content/card-sets'
import {
  addOwnCard,
  changeOwnTopic,
  correctOwnCard,
  deleteOwnCards,
  deleteOwnTopic,
  isOwnCard,
} from '../../data/content/own-topics'
import { loadTopics } from '../../data/content/topics'
import { dropForm, keptForm } from '../../frame/kept-form'
import { offerActions } from '../../widgets/dialogs/option-sheet'
import { fill } from '../../widgets/tell'
import { useTone } from '../../widgets/topics/topic-picture'
import { TopicName } from '../folder/topic-name'
import { CardEditor } from './card-editor'

/** The screen that shows the topic while it is edited. */
export interface TopicScreen {
  /** Aborted when the screen is left. */
  readonly signal: AbortSignal
  /** Shows the list as it is now. These cards are new or were corrected. */
  update(cardIds: readonly Id[]): Promise<void>
  /** Shows the topic after it was changed. */
  reopen(topic: Topic): void
  /** Called when there is nothing left to show. */
  leave(): void
}

/** Lets learners change one of their own topics and its cards. */
export class TopicEditor {
  constructor(
    private readonly topic: Topic,
    private readonly screen: TopicScreen,
  ) {}

  async addCards() {
    const editor = await keptForm(`new card ${this.topic.id}`, () =>
      fill(new CardEditor(), { repeats: true }),
    )
    useTone(editor, this.topic)
    editor.heading = text('addCard')
    // The app may have been closed after a card was stored, but before the form was emptied.
    await editor.resume(({ id }) => isOwnCard(id))
    if (this.screen.signal.aborted) return
    editor.save = draft => this.addCard(draft)
    await editor.show()
    await withLoading(() => editor.saving)
  }

  private addCard(draft: CardDraft) {
    return attempt(async () => {
      const card = await addOwnCard(this.topic, withDraft(Card.create(), draft), draft.id)
      ui.toast(text('successfullyDone'))
      await this.screen.update([card.id!])
    })
  }

  async correctCard(card: Card) {
    const { signal } = this.screen
    let saved = correctionOf(card)
    const save = (draft: CardDraft) =>
      attempt(async () => {
        await correctOwnCard(this.topic, card, draft)
        saved = draft
        await this.screen.update([card.id!])
      })
    const name = `card ${card.id}`
    const editor = await keptForm(name, () => fill(new CardEditor(), { draft: saved }))
    if (signal.aborted) return
    useTone(editor, this.topic)
    editor.heading = text('editCard')
    editor.save = save
    editor.draft = correctionOf(card, editor.draft)
    const buttons = [text('keepEditing'), text('discard')]
    do {
      await editor.show()
      await withLoading(() => editor.saving)
    } while (
      !signal.aborted &&
      JSON.stringify(editor.draft) !== JSON.stringify(saved) &&
      (await ui.ask({ title: text('editCard'), text: text('changesNotSaved'), buttons })) !== 1
    )
    if (!signal.aborted) dropForm(name)
  }

  async deleteCard(card: Card) {
    if (!(await agreesTo(text('deleteCard')))) return
    await attempt(async () => {
      await deleteOwnCards([card])
      await this.screen.update([])
    })
  }

  /**
   * Offers to rename, share or delete the topic. `card` is any of its cards, and `isSent` says whether
   * the service has them.
   */
  async changeTopic(card: Card | undefined, isSent: boolean) {
    // An administrator may have approved it since the screen was opened.
    const [{ name, status } = this.topic] = await loadTopics([this.topic.id!])
    const canShare = isLoggedIn() && isSent && status !== TopicStatus.waiting
    return offerActions(name, [
      { icon: 'edit', label: text('nameAndLanguages'), run: () => this.rename(card) },
      canShare && { icon: 'share', label: text('shareWithAll'), run: () => this.share() },
      { icon: 'delete', label: text('delete'), danger: true, run: () => this.delete() },
    ])
  }

  private async rename(card: Card | undefined) {
    const { screen, topic } = this
    const before = languagesOf(topic, card)
    const dialog = fill(new TopicName(), {
      heading: text('edit'),
      name: topic.name,
      languages: before,
    })
    const named = await dialog.show()
    if (!named) return
    const isSpokenAnew = languageTag(named.languages) !== languageTag(before)
    const isRenamed = named.name !== topic.name
    if (!isRenamed && !isSpokenAnew) return
    const change = {
      name: isRenamed ? named.name : undefined,
      languages: isSpokenAnew ? named.languages : undefined,
    }
    await attempt(async () => screen.reopen(await changeOwnTopic(topic, change)))
  }

  private async share() {
    await attempt(async () => {
      if (!(await canBeShared(this.topic))) return ui.toast(text('tooLongToShare'))
      await shareOwnTopic(this.topic)
      ui.toast(text('sharedWithAll'))
      await this.screen.update([])
    })
  }

  private async delete() {
    if (!(await agreesTo(text('deleteTopic', this.topic.name)))) return
    const isDone = await attempt(() => deleteOwnTopic(this.topic))
    if (isDone) this.screen.leave()
  }
}

async function agreesTo(question: string) {
  const buttons = [text('delete'), text('cancel')]
  return (await ui.ask({ title: text('delete'), text: question, buttons })) === 0
}
