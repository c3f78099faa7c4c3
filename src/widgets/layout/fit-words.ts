import { css } from 'lit'

/**
 * Headings that get smaller where their longest word wouldn't fit into the container, since words are
 * hard to read when they are broken. Set `style=${longestWord(heading)}`, and `--largest` to the usual size.
 */
export const fitWords = css`
  .fits {
    font-size: clamp(var(--text-xs), 145cqi / var(--longest), var(--largest));
  }
`

export const longestWord = (text: string) =>
  `--longest: ${Math.max(...text.split(/\s+/).map(word => word.length), 1)}`
