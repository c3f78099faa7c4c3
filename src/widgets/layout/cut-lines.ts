import { css } from 'lit'

/**
 * Cuts texts with the class `cut` after `--lines`. Letters of many languages are higher than their line, so there is
 * some room above the first and below the last one. More room below (`--below`) would show the top of the next line;
 * with `line-height: normal`, none is needed.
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
