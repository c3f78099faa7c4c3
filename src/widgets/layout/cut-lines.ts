import { css } from 'lit'

/**
 * Cuts texts with the class `cut` after `--lines`. The letters of many languages reach out of their line, so
 * there is room for them. Below it is small, since the top of the next line would be seen; with
 * `line-height: normal`, which gives each line what its letters need, `--below` can be 0.
 */
export const cutLines = css`
  .cut {
    display: -webkit-box;
    margin-block: -0.5em calc(-1 * var(--below, 0.15em));
    padding-block: 0.5em var(--below, 0.15em);
    overflow: hidden;
    overflow-wrap: anywhere;
    -webkit-box-orient: vertical;
    -webkit-line-clamp: var(--lines, none);
  }
`
