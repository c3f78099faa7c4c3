/**
 * For `focus` in a row that can be moved sideways: shows the whole of what was reached with a key, since browsers leave
 * it half hidden at the edge.
 */
export function showFocused({ target }: Event) {
  const control = target as Element
  if (!control.matches(':focus-visible')) return
  control.scrollIntoView({ block: 'nearest', inline: 'center' })
}
