import { css } from 'lit'

/** Rows on a card, separated by lines. */
export const list = css`
  .list {
    display: grid;
    gap: 1px;
    overflow: hidden;
    border-radius: var(--radius-m);
    background: var(--color-line);
    box-shadow: var(--shadow-1);
  }
`
