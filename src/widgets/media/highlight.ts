/** Highlights words in the text of a node without changing its other markup. */
export function highlight(root: Node, words: readonly string[]) {
  // An empty word would match at every position, so blank ones are dropped.
  const wanted = words.map(word => word.trim()).filter(Boolean)
  if (wanted.length === 0) return
  const pattern = new RegExp(wanted.map(escapePattern).join('|'), 'giu')
  for (const text of textNodesOf(root)) {
    const pieces: (string | Node)[] = []
    let end = 0
    for (const match of text.data.matchAll(pattern)) {
      const mark = document.createElement('mark')
      mark.textContent = match[0]
      // With "cat" in "a cat sat", this adds "a " and the mark, and `end` becomes 5; " sat"
      // follows after the loop.
      pieces.push(text.data.slice(end, match.index), mark)
      end = match.index + match[0].length
    }
    if (end > 0) text.replaceWith(...pieces, text.data.slice(end))
  }
}

function textNodesOf(root: Node) {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT, node =>
    node.parentElement?.closest('math') ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  )
  const found: Text[] = []
  // Collected before anything is replaced, since the walker would lose its place if its current
  // node were removed.
  while (walker.nextNode()) found.push(walker.currentNode as Text)
  return found
}

function escapePattern(word: string) {
  return word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}
