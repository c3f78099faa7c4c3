import { css, unsafeCSS } from 'lit'
import { isMath } from '../../../shared/basics/is-math'
import { withoutTags } from '../../../shared/basics/plain-text'
import { readableOn, usualColors } from '../../../shared/learning/settings'
import type { UserSetting } from '../../../shared/records'
import { usableFont } from '../../../shared/records/repairs'
import { longestIn } from '../../widgets/layout/fit-words'

/** Applies the learner's card colours and text size (as `--card-size`) to an element. */
export function useCardLook({ style }: HTMLElement, setting: UserSetting) {
  const { cardBackground, cardColor, gameFont } = setting
  const own = (color: string, usual: string) => (color.toLowerCase() === usual ? '' : color)
  const background = own(cardBackground, usualColors.cardBackground)
  // If only the background was changed, the text gets a colour that is readable on it.
  const color = own(cardColor, usualColors.cardColor) || (background && readableOn(background))
  style.setProperty('--card-color', color)
  style.setProperty('--card-background', background)
  style.setProperty('--card-inset', background && 'var(--space-4)')
  style.setProperty('--card-size', `${usableFont(gameFont) * 0.7}rem`)
}

/** Applies the card colours to the class `paper`, used for questions and answers. */
export const paper = css`
  .paper {
    background: var(--card-background, var(--color-surface));
    box-shadow: var(--shadow-1);
    color: var(--card-color, var(--color-text));
  }
`

/** For the texts whose size is `fitted`. A formula isn't as long as its source. */
export const longestWordOf = (texts: readonly string[]) =>
  `--longest-word: ${longestIn(texts.map(text => (isMath(text) ? '' : withoutTags(text))))}`

/**
 * A font size that gets smaller where the longest word would be broken. `rest` is the width of what else is in a row,
 * with the margins of the page.
 */
export const fitted = (size: string, rest = '64px') =>
  unsafeCSS(
    `min(${size}, max(0.8rem, 16px, (var(--column, 100vw) - (${rest})) / (0.6 * var(--longest-word, 1))))`,
  )

/**
 * Styles the question as a card in the colour of its subject, or in the learner's own. It takes the free
 * height, so that the answers are near the thumb.
 */
export const asked = css`
  .front {
    position: relative;
    flex: 1 0 auto;
    box-sizing: border-box;
    min-height: var(--least-card, min(16dvh, 5rem));
    padding: var(--space-4);
    border-radius: var(--radius-l);
    background: var(--card-background, var(--subject-soft));
    color: var(--card-color, inherit);
    font-size: ${fitted('var(--question-size)')};
    font-weight: var(--weight-medium);
    line-height: 1.3;
    text-align: center;
    text-wrap: pretty;
  }
`

/**
 * The topic's picture takes the height that is left in a column, and leaves where that is too little. The
 * element with the class `emblem` has an empty one inside.
 */
export const emblem = css`
  .emblem {
    --most: 112px;
    display: var(--topic-picture-display, none);
    flex: 1 1 0;
    container-type: size;
    max-height: calc(var(--most) + var(--space-3));
    /* Without the picture, there is no gap either. */
    margin-bottom: calc(-1 * var(--space-3));
  }
  @container (min-height: 56px) {
    .emblem > * {
      height: calc(100% - var(--space-3));
      background: var(--topic-picture) center / contain no-repeat;
    }
  }
  @media (min-width: 44rem) and (min-height: 40rem) {
    .emblem {
      --most: 168px;
    }
  }
`

/** Lets the element fill the remaining height, with its parts in a column. */
export const fillsHeight = css`
  :host {
    display: flex;
    flex: 1;
    flex-direction: column;
    justify-content: center;
  }
`

/** The colours of right and wrong answers. */
export const tones = css`
  .right {
    --tone: var(--color-right);
    --tone-soft: var(--color-right-soft);
    --tone-text: var(--color-right-text);
  }
  .wrong {
    --tone: var(--color-wrong);
    --tone-soft: var(--color-wrong-soft);
    --tone-text: var(--color-wrong-text);
  }
`
