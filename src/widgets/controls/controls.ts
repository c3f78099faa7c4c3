import { css } from 'lit'

/** What every control starts from: the browser's own look taken away, our focus ring put on. */
export const controls = css`
  *,
  *::before,
  *::after {
    box-sizing: border-box;
  }
  [hidden] {
    display: none !important;
  }
  /* Words for those who can't see a sign. */
  .said {
    position: absolute;
    width: 1px;
    height: 1px;
    overflow: hidden;
    clip-path: inset(50%);
  }
  button {
    margin: 0;
    padding: 0;
    border: 0;
    background: none;
    color: inherit;
    font: inherit;
    text-align: inherit;
    cursor: pointer;
    touch-action: manipulation;
    -webkit-tap-highlight-color: transparent;
  }
  button:disabled {
    cursor: default;
  }
  :focus-visible {
    outline: var(--focus);
    outline-offset: var(--focus-offset);
  }
`

/** Words, and at the end of their line the control that they name. */
export const labelledControl = css`
  label {
    display: flex;
    align-items: center;
    justify-content: space-between;
    gap: var(--space-4);
    min-height: 56px;
    line-height: var(--line-tight);
  }
`

/** A button with the class `main` takes the taps on all of the element around it. */
export const wholeRow = css`
  .main::after {
    content: '';
    position: absolute;
    inset: 0;
    border-radius: inherit;
    transition: background var(--fast);
  }
  .main:active::after {
    background: rgb(19 23 49 / 5%);
  }
  .main:focus-visible {
    outline: 0;
  }
  .main:focus-visible::after {
    outline: var(--focus);
    outline-offset: -3px;
  }
`
