/** Whether a text holds a formula. A lone dollar sign is a price. */
export function isMath(text: string | undefined) {
  if (!text) return false
  return (
    /<math|\\\[|\\\(/.test(text) ||
    (text.includes('$') && (text.includes('\\') || (text.includes('{') && text.includes('}'))))
  )
}
