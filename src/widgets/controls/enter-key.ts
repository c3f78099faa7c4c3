/**
 * Whether Enter was pressed to send a text, and not to confirm a word, as in Japanese. Safari reports the latter only
 * by this code.
 */
export const isEnter = ({ isComposing, key, keyCode }: KeyboardEvent) =>
  key === 'Enter' && !isComposing && keyCode !== 229
