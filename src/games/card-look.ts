import { css } from 'lit'
import { readableOn, usualColors } from '../model/learning/settings'
import type { UserSetting } from '../model/records'
import { usableFont } from '../model/records/repairs'

/** Gives the cards in an element the learner's colours, and the size of their text as `--card-size`. */
export function useCardLook({ style }: HTMLElement, setting: UserSetting) {
  const { cardBackground, cardColor, gameFont } = setting
  const own = (color: string, usual: string) => (color.toLowerCase() === usual ? '' : color)
  const background = own(cardBackground, usualColors.cardBackground)
  // Who only changes the background wants to read on it all the same.
  const color = own(cardColor, usualColors.cardColor) || (background && readableOn(background))
  style.setProperty('--card-color', color)
  style.setProperty('--card-background', background)
  style.setProperty('--card-inset', background && 'var(--space-4)')
  style.setProperty('--card-size', `${usableFont(gameFont) * 0.7}rem`)
}

/** `paper` is what the question and its answers are written on, in those colours. */
export const paper = css`
  .paper {
    background: var(--card-background, var(--color-surface));
    box-shadow: var(--shadow-1);
    color: var(--card-color, var(--color-text));
  }
`

/** A question stands on the page itself, or in the learner's colours; `--card-inset` is the room that these need. */
export const asked = css`
  .front {
    padding-inline: var(--card-inset, 0);
    border-radius: var(--radius-m);
    background: var(--card-background, none);
    color: var(--card-color, inherit);
  }
`

/** The element has all the height that is left, and its parts one below the other. */
export const fillsHeight = css`
  :host {
    display: flex;
    flex: 1;
    flex-direction: column;
  }
`

/** The colours of what was right, and of what was wrong. */
export const tones = css`
  .right,
  :where(.true) {
    --tone: var(--color-right);
    --tone-soft: var(--color-right-soft);
    --tone-text: var(--color-right-text);
  }
  .wrong,
  :where(.false) {
    --tone: var(--color-wrong);
    --tone-soft: var(--color-wrong-soft);
    --tone-text: var(--color-wrong-text);
  }
`
