/*
 * Opens one editor three times on a kept draft with two more cards and checks which card is shown
 * each time.
 */
import { expect, test } from 'vitest'
import { type CardDraft, emptyDraft } from '../../../shared/learning/own-cards'
import { CardEditor } from './card-editor'

const side = (text: string) => ({ text, image: '', sound: '' })
const draft = (id: string) => ({ id, front: side(id), back: side(id), wrong: [], hint: '' })

test('cards that were not saved come back once each, also after a double tap and if one is emptied', async () => {
  const others = [draft('second'), draft('third')]
  const editor = Object.assign(new CardEditor(), { draft: { ...draft('first'), others } })
  const isStored = async ({ id }: CardDraft) => id === 'first'
  const shown: (string | undefined)[] = []
  for (let opened = 0; opened < 3; opened++) {
    // Both calls must share one run. Two separate runs would queue "third" twice.
    await Promise.all([editor.resume(isStored), editor.resume(isStored)])
    shown.push(editor.draft.id)
    // With the editor emptied, the next opening has to take its card from the queue.
    Object.assign(editor, { draft: emptyDraft })
  }
  expect(shown).toEqual(['second', 'third', undefined])
})
