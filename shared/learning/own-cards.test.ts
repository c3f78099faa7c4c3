/*
 * Takes cards through `draftOf` and `withDraft` and compares what is stored with what the learner
 * sees. `withDraft` compares the draft with the card that it is applied to, and so decides which
 * texts keep their markup. The last test puts `correctionOf` in between, with a card that has
 * changed since the draft was begun.
 */
import { expect, test } from 'vitest'
import { Card } from '../records'
import { correctionOf, draftOf, emptyDraft, emptySide, withDraft } from './own-cards'

const side = (text: string, image = '', sound = '') => ({ text, image, sound })

test('what is typed comes back as it was typed', () => {
  const draft = {
    front: side('1 < 2 & "3"\nis &lt; right?', 'uploads/a.jpg', 'uploads/a.mp3'),
    back: side('', 'uploads/b.jpg'),
    wrong: [side('2 < 1'), side('', 'uploads/c.jpg'), side('with words', 'uploads/d.jpg')],
    hint: 'since\nso',
  }
  // The blank choice has to be dropped, or the draft read back below would have one more than
  // `draft`.
  const card = withDraft(Card.create(), { ...draft, wrong: [...draft.wrong, emptySide] })
  expect(card).toMatchObject({
    frontText: '1 &lt; 2 &amp; "3"<br>is &amp;lt; right?',
    backText: '',
    multiChoices: ['2 &lt; 1', '@PS@uploads/c.jpg@PE@ ', '@PS@uploads/d.jpg@PE@ with words'],
  })
  expect(draftOf(card)).toEqual(draft)
  expect(withDraft(card, emptyDraft)).toEqual(Card.create())
})

test('markup from elsewhere stays where nothing was changed', () => {
  const card = Card.create({
    frontText: '<p>H<sub>2</sub>O</p>',
    backTexts: ['<b>water</b>', 'aqua'],
    multiChoices: ['<i>air</i>', 'fire'],
  })
  const draft = draftOf(card)
  expect([draft.front.text, draft.back.text]).toEqual(['H2O', 'water\naqua'])
  // The plain texts equal those of the card, so no side is written anew and the markup survives.
  expect(withDraft(card, draft)).toEqual(card)
  expect(
    withDraft(card, { ...draft, back: side('Water'), wrong: draft.wrong.slice(0, 1) }),
  ).toEqual({ ...card, backText: 'Water', backTexts: [], multiChoices: ['<i>air</i>'] })
})

test('several right answers stay several when one is corrected, added or deleted', () => {
  const planets = { backText: 'Mars', backTexts: ['<b>Venuss</b>', 'the third<br>from the sun'] }
  const corrected = (card: Card, text: string) => {
    const { backText, backTexts } = withDraft(card, { ...draftOf(card), back: side(text) })
    return [backText, ...backTexts]
  }
  const card = Card.create(planets)
  const [third, line] = ['the third<br>from the sun', 'the third\nfrom the sun']
  // The saved answers are 1, 1 and 2 lines high. The typed text has 4 lines too, so it is cut at
  // the same places and the third answer stays whole.
  expect(corrected(card, `Mars\nVenus\n${line}`)).toEqual(['Mars', 'Venus', third])
  expect(corrected(card, `Ares\nVenuss\n${line}`)).toEqual(['Ares', '<b>Venuss</b>', third])
  const two = Card.create({ backTexts: ['Mars', 'Venuss'] })
  // Without a `backText`, several answers stay in `backTexts`, hence the empty first entry.
  expect(corrected(two, 'Mars\nVenus')).toEqual(['', 'Mars', 'Venus'])
  expect(corrected(two, 'Mars\nVenuss\nEarth')).toEqual(['', 'Mars', 'Venuss', 'Earth'])
  expect(corrected(two, 'Mars')).toEqual(['Mars'])
  expect(corrected(Card.create({ backText: 'Mars' }), 'Mars,\nred')).toEqual(['Mars,<br>red'])
})

test('a correction that goes on later keeps what another device has changed meanwhile', () => {
  const card = Card.create({ frontText: 'watr', backText: 'aqua', backHint: 'wet' })
  const typed = { ...correctionOf(card), front: side('water') }
  const elsewhere = Card.copy(card, {
    frontText: 'Watr',
    backText: 'Wasser',
    multiChoices: ['Luft'],
  })
  // The front differs from `seen`, so it wins over `Watr`. The back and the choices equal it, so
  // those from elsewhere stay. After the trip through JSON, parts can only be compared by content.
  const draft = correctionOf(elsewhere, JSON.parse(JSON.stringify(typed)))
  expect(withDraft(elsewhere, draft)).toEqual(Card.copy(elsewhere, { frontText: 'water' }))
})
