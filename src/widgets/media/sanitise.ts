import DOMPurify from 'dompurify'

/** What a style may say: how text and boxes look, never where they lie over the page or what they load. */
const safeStyle =
  /^(color|background-color|font(-\w+)*|text-(align|decoration|indent|transform)(-\w+)*|line-height|letter-spacing|vertical-align|white-space(-\w+)*|list-style-type|((min|max)-)?(width|height)|(margin|padding|border)(-\w+)*|float|clear|display)$/

const purifier = DOMPurify(window)

purifier.addHook('afterSanitizeAttributes', node => {
  if ('style' in node) keepSafeStyles(node as HTMLElement)
  if (node.nodeName === 'A' && node.hasAttribute('href')) {
    node.setAttribute('target', '_blank')
    node.setAttribute('rel', 'noopener noreferrer')
  }
  if (node.nodeName === 'IFRAME') keepSafeFrame(node)
})

/**
 * Markup from people and from content, ready for the page: formatting, tables, pictures, MathML and
 * frames over https stay; scripts, handlers and forms don't. Nothing else may turn text into markup.
 */
export function sanitise(markup: string): DocumentFragment {
  return purifier.sanitize(markup, {
    USE_PROFILES: { html: true, mathMl: true },
    ADD_TAGS: ['iframe'],
    ADD_ATTR: ['allowfullscreen', 'target'],
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'textarea', 'select', 'option', 'dialog'],
    ALLOW_DATA_ATTR: false,
    SANITIZE_NAMED_PROPS: true,
    RETURN_DOM_FRAGMENT: true,
  })!
}

function keepSafeStyles(element: HTMLElement) {
  if (!element.hasAttribute('style')) return
  for (const property of [...element.style]) {
    const value = element.style.getPropertyValue(property)
    if (!safeStyle.test(property) || /^initial$|url|image|\(.*\(/i.test(value)) {
      element.style.removeProperty(property)
    }
  }
  if (element.style.length === 0) element.removeAttribute('style')
}

/** A frame of our own address could reach out of its sandbox, so there is none. */
function keepSafeFrame(frame: Element) {
  const source = frame.getAttribute('src') ?? ''
  const address = URL.canParse(source) ? new URL(source) : undefined
  if (address?.protocol !== 'https:' || address.origin === location.origin) {
    frame.remove()
    return
  }
  frame.setAttribute('src', address.href)
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-presentation allow-popups')
  frame.setAttribute('loading', 'lazy')
}
