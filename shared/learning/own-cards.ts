import { markPicture, splitPicture } from '../basics/picture-marks'
import { Card, type Topic } from '../records'
import { LanguageId } from '../records/codes'
import type { Id } from '../records/fields'
import { toMarkup } from './card-texts'

/** The text, picture and sound that the learner entered for one side of a card. */
export interface DraftSide {
  readonly text: string
  readonly image: string
  readonly sound: string
}

/** A card while the learner is editing it. */
export interface CardDraft {
  /** Of a new card: the one that it gets. */
  readonly id?: Id
  readonly front: DraftSide
  readonly back: DraftSide
  readonly wrong: readonly DraftSide[]
  readonly hint: string
  /** The saved card when the learner began to correct it. */
  readonly seen?: CardDraft
}

/** The languages of the two sides, for reading them aloud. */
export interface CardLanguages {
  readonly frontLanguage: number
  readonly backLanguage: number
}

/** Stores the languages in the topic's `tag`, so that they also apply to new cards. */
export const languageTag = ({ frontLanguage, backLanguage }: CardLanguages) =>
  `${frontLanguage}/${backLanguage}`

/** For topics without a tag, the languages of a card are used. */
export function languagesOf({ tag }: Topic, card?: Card): CardLanguages {
  const [, front, back] = /^(\d+)\/(\d+)$/.exec(tag) ?? []
  return {
    frontLanguage: Number(front) || card?.frontLanguage || LanguageId.english,
    backLanguage: Number(back) || card?.backLanguage || LanguageId.english,
  }
}

export const emptySide: DraftSide = { text: '', image: '', sound: '' }
export const emptyDraft: CardDraft = { front: emptySide, back: emptySide, wrong: [], hint: '' }

export const isEmptySide = ({ text, image, sound }: DraftSide) => !text.trim() && !image && !sound

export function draftOf(card: Card): CardDraft {
  const back = [card.backText, ...card.backTexts].filter(Boolean).join('<br>')
  return {
    front: { ...sideFrom(card.frontText, card.frontImage), sound: card.frontSound },
    back: { ...sideFrom(back, card.backImage), sound: card.backSound },
    wrong: card.multiChoices.map(text => sideFrom(text)),
    hint: toPlain(card.backHint),
  }
}

/** The id under which learners discuss a card: all copies of a shared one have the same discussion. */
export const discussedAs = ({ id, originId }: Card) => originId || id!

/**
 * The draft with which the learner corrects a card, or goes on after the app was closed. What wasn't touched is as it
 * is now, since another device may have changed the card meanwhile.
 */
export function correctionOf(card: Card, draft?: CardDraft): CardDraft {
  const now = draftOf(card)
  const { seen = now } = draft ?? {}
  const latest = <K extends keyof CardDraft>(part: K) =>
    draft && JSON.stringify(draft[part]) !== JSON.stringify(seen[part]) ? draft[part] : now[part]
  return {
    front: latest('front'),
    back: latest('back'),
    wrong: latest('wrong'),
    hint: latest('hint'),
    seen: now,
  }
}

/** Applies the draft to a card. Unchanged texts keep their formatting. */
export function withDraft(card: Card, draft: CardDraft): Card {
  const before = draftOf(card)
  const { front, back, wrong, hint } = draft
  const changes: Partial<Card> = { frontSound: front.sound, backSound: back.sound }
  if (!isSame(front, before.front)) {
    Object.assign(changes, { frontText: toMarkup(front.text.trim()), frontImage: front.image })
  }
  if (!isSame(back, before.back)) {
    Object.assign(changes, answersFrom(back.text.trim(), card), { backImage: back.image })
  }
  if (hint !== before.hint) changes.backHint = toMarkup(hint.trim())
  changes.multiChoices = wrong
    .filter(side => !isEmptySide(side))
    .map(side => {
      const at = before.wrong.findIndex(known => isSame(known, side))
      return card.multiChoices[at] ?? choiceFrom(side)
    })
  return Card.copy(card, changes)
}

/**
 * The right answers after their text was corrected. Several are shown below each other, and stay several. Unchanged ones
 * keep their formatting.
 */
function answersFrom(text: string, card: Card): Pick<Card, 'backText' | 'backTexts'> {
  const before = [card.backText, ...card.backTexts].filter(Boolean)
  const lines = text.split('\n')
  const heights = before.map(answer => toPlain(answer).split('\n').length)
  const hasSameLines = heights.reduce((sum, height) => sum + height, 0) === lines.length
  const typed = hasSameLines
    ? heights.map(height => lines.splice(0, height).join('\n'))
    : lines.filter(line => line.trim())
  if (before.length < 2 || typed.length < 2) return { backText: toMarkup(text), backTexts: [] }
  const answers = typed.map(
    answer => before.find(known => toPlain(known) === answer) ?? toMarkup(answer),
  )
  if (!card.backText) return { backText: '', backTexts: answers }
  const [backText = '', ...backTexts] = answers
  return { backText, backTexts }
}

const isSame = (a: DraftSide, b: DraftSide) => a.text === b.text && a.image === b.image

/** A choice is stored as one text, so its picture is written before its words. */
const choiceFrom = ({ text, image }: DraftSide) =>
  `${image ? `${markPicture(image)} ` : ''}${toMarkup(text.trim())}`

function sideFrom(text: string, image = ''): DraftSide {
  const [inline, rest] = image ? ['', ''] : splitPicture(text)
  return {
    text: toPlain(inline ? rest.replace(/^ /, '') : text),
    image: image || inline,
    sound: '',
  }
}

const entities: Record<string, string> = {
  lt: '<',
  gt: '>',
  quot: '"',
  nbsp: ' ',
  '#39': "'",
  amp: '&',
}

/** Removes the markup, but keeps the line breaks. */
export const toPlain = (markup: string) =>
  markup
    .replace(/<br\s*\/?>|<\/p>(?=.)/gi, '\n')
    .replace(/<\/?[a-z][^>]*>?/gi, tag => (tag.endsWith('>') ? '' : tag))
    .replace(/&(lt|gt|quot|nbsp|#39|amp);/g, (_, name: string) => entities[name]!)
