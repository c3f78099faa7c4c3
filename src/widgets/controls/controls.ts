import { css } from 'lit'

/** Common styles for all controls: resets the browser's styles and adds our focus ring. */
export const controls = css`
  *,
  *::before,
  *::after {
    box-sizing: border-box;
  }
  [hidden] {
    display: none !important;
  }
  /* Text that is only for screen readers. */
  .said {
    position: absolute;
    width: 1px;
    height: 1px;
    overflow: hidden;
    clip-path: inset(50%);
    white-space: nowrap;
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

/** Text with its control at the end of the line. */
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

/** Makes the whole element the touch target of the button with the class `main`. */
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
