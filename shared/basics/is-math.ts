/** Whether a text contains a formula. A single dollar sign is a price. */
export function isMath(text: string | undefined) {
  if (!text) return false
  return (
    /<math|\\\[|\\\(/.test(text) ||
    (text.includes('$') && (text.includes('\\') || (text.includes('{') && text.includes('}'))))
  )
}
